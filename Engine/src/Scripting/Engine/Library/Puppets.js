// The members of a layer with a puppet: animation layers, attachments, bones and blend shapes. Each of the last three
// is named or numbered. Any other layer answers 0, -1 or null, and ignores what it is told.

function boneMatrix(layer, space, bone) {
  const elements = n.bone(layer[KEY].key, space, bone);
  return elements === null ? null : new Mat4(elements);
}

addMembers(Layer.prototype, {
  getAnimationLayerCount() { return countAnimationLayers(this[KEY].key); },
  getAnimationLayer(x) { return animationLayerOf(this[KEY].key, x); },
  createAnimationLayer(x, configuration) { return createAnimationLayer(this[KEY].key, x, configuration, false); },
  playSingleAnimation(x, configuration) { return createAnimationLayer(this[KEY].key, x, configuration, true); },
  destroyAnimationLayer(x) { return destroyAnimationLayer(this[KEY].key, x); },

  getAttachmentIndex(name) { return n.attachmentIndex(this[KEY].key, String(name)); },
  getAttachmentMatrix(attachment) {
    const {key} = this[KEY];
    return new Mat4(n.attachmentMatrix(key, attachmentOf(key, attachment)));
  },
  getAttachmentOrigin(attachment) { return this.getAttachmentMatrix(attachment).translation(); },
  getAttachmentAngles(attachment) { return this.getAttachmentMatrix(attachment).extractEuler(); },
  // From an attachment of the target into the texture of this layer.
  transformAttachmentToTexture(target, attachment) {
    const puppet = typeof target === 'number' ? keyAt(target) : keyOf(target);
    const elements = n.attachmentTexture(this[KEY].key, puppet, attachmentOf(puppet, attachment));
    return elements === null ? null : new Mat3(elements);
  },

  getBoneCount() { return n.bone(this[KEY].key, 'count'); },
  getBoneIndex(name) { return n.bone(this[KEY].key, 'index', name); },
  getBoneParentIndex(bone) { return n.bone(this[KEY].key, 'parent', bone); },

  // In the world, where the cursor's worldPosition is.
  getBoneTransform(bone) { return boneMatrix(this, 'world', bone); },
  setBoneTransform(bone, matrix) { n.bone(this[KEY].key, 'setWorld', bone, matrixParts(matrix)); },

  // From the parent bone, with angles in radians.
  getLocalBoneTransform(bone) { return boneMatrix(this, 'local', bone); },
  setLocalBoneTransform(bone, matrix) { n.bone(this[KEY].key, 'setLocal', bone, matrixParts(matrix)); },
  getLocalBoneOrigin(bone) { return boneMatrix(this, 'local', bone)?.translation() ?? null; },
  setLocalBoneOrigin(bone, origin) {
    this.setLocalBoneTransform(bone, boneMatrix(this, 'local', bone)?.translation(toVec3(vec3Parts(origin))));
  },
  getLocalBoneAngles(bone) { return boneMatrix(this, 'local', bone)?.extractEuler().multiply(RAD) ?? null; },
  setLocalBoneAngles(bone, angles) {
    const origin = this.getLocalBoneOrigin(bone), degrees = toVec3(vec3Parts(angles)).multiply(DEG);
    if (origin !== null) this.setLocalBoneTransform(bone, Mat4.fromEuler(degrees).translation(origin));
  },

  applyBonePhysicsImpulse(bone, linear, angular) {
    n.bone(this[KEY].key, 'impulse', bone, [...vec3Parts(linear), ...vec3Parts(angular)]);
  },
  resetBonePhysicsSimulation(bone) { n.bone(this[KEY].key, 'reset', bone); },

  getBlendShapeIndex(name) { return n.bone(this[KEY].key, 'shapeIndex', name); },
  getBlendShapeWeight(shape) { return n.bone(this[KEY].key, 'shapeWeight', shape); },
  setBlendShapeWeight(shape, weight) { n.bone(this[KEY].key, 'setShapeWeight', shape, [Number(weight)]); },
});
