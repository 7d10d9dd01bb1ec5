// A layer: where it is, how it looks, what it hangs on and what it plays. LayerKinds.js and Puppets.js add more
// members.

const layers = new Map();  // by key: one object each, until the layer is destroyed

function layerFor(key) { return layers.get(key) ?? cached(layers, key, () => new Layer(key)); }

function layerOrNull(key) { return key === '' ? null : layerFor(key); }

function forgetLayer(key) {
  for (const byLayer of [layers, animationLayers, videoListeners, effectObjects]) byLayer.delete(key);
}

// Of a layer object, or of a name.
function keyOf(x) { return x?.[KEY]?.key ?? n.resolve(String(x)); }

function isPosition(x, count) { return Number.isInteger(x) && x >= 0 && x < count; }

// Empty when there is none.
function keyAt(position) { return isPosition(position, n.layerCount()) ? n.layerNameAt(position) : ''; }

function allKeys() { return Array.from({length: n.layerCount()}, (unused, position) => n.layerNameAt(position)); }

function attachmentOf(key, attachment) {
  if (typeof attachment === 'string') return n.attachmentIndex(key, attachment);
  return Number.isInteger(attachment) ? attachment : -1;
}

function turnTowards(layer, direction, up) {
  if (direction.dot(direction) <= 2 ** -23) return;
  // A camera looks along its negative z.
  const forward = n.isCamera(layer[KEY].key) ? direction.normalize().negate() : direction.normalize();
  const right = up.cross(forward).normalize();
  layer.angles = Mat4.fromBasis(right, forward.cross(right).normalize(), forward).extractEuler();
}

class Layer {
  constructor(key) {
    const state = {
      key,
      // What was written last, for a layer that has no such member.
      alpha: 1,
      alignment: 'center',
      volume: 1,
      muted: false,
      plain: Object.create(null),
      // Made when they are first asked for.
      timelines: null,
      sheet: null,
      video: null,
      instance: null,
      listeners: null,
    };
    standFor(this, state, () => n.hasNode(key));
    this.originalOrigin = toVec3(n.origin(key));
  }

  get name() { return n.authoredName(this[KEY].key); }
  set name(v) { n.renameLayer(this[KEY].key, String(v)); }

  get origin() { return toVec3(n.origin(this[KEY].key)); }
  set origin(v) {
    const parts = vec3Parts(v);
    n.setOrigin(this[KEY].key, parts[0], parts[1], parts[2]);
  }

  get scale() { return toVec3(n.scale(this[KEY].key)); }
  set scale(v) {
    const parts = vec3Parts(v);
    n.setScale(this[KEY].key, parts[0], parts[1], parts[2]);
  }

  get angles() { return toVec3(n.rotation(this[KEY].key)).multiply(DEG); }
  set angles(v) {
    const parts = vec3Parts(v);
    n.setRotation(this[KEY].key, parts[0] * RAD, parts[1] * RAD, parts[2] * RAD);
  }

  get size() { return toVec2(n.size(this[KEY].key)); }
  set size(v) { n.setSize(this[KEY].key, ...vec2Parts(v)); }

  get parallaxDepth() { return toVec2(n.parallax(this[KEY].key)); }
  set parallaxDepth(v) { n.setParallax(this[KEY].key, ...vec2Parts(v)); }

  get alignment() { return n.alignment(this[KEY].key) || this[KEY].alignment; }
  set alignment(v) { n.setAlignment(this[KEY].key, this[KEY].alignment = String(v)); }

  getTransformMatrix() { return new Mat4(n.matrix(this[KEY].key)); }

  // In radians, unlike `angles`.
  rotateObjectSpace(v) { n.rotateObjectSpace(this[KEY].key, ...vec3Parts(v)); }

  lookAt(target, up = '0 1 0') {
    turnTowards(this, toVec3(vec3Parts(target)).subtract(this.origin), toVec3(vec3Parts(up)));
  }

  lookAtYaw(target, up = '0 1 0') {
    const direction = toVec3(vec3Parts(target)).subtract(this.origin), axis = toVec3(vec3Parts(up));
    turnTowards(this, direction.subtract(axis.multiply(direction.dot(axis))), axis);
  }

  get visible() { return n.visible(this[KEY].key); }
  set visible(v) { n.setVisible(this[KEY].key, !!v); }

  get color() { return toVec3(n.light(this[KEY].key, 'color') ?? n.color(this[KEY].key)); }
  set color(v) {
    const {key} = this[KEY], parts = vec3Parts(v);
    if (!n.setLight(key, 'color', parts[0], parts[1], parts[2])) n.setColor(key, parts[0], parts[1], parts[2]);
  }

  get alpha() { return n.alpha(this[KEY].key) ?? this[KEY].alpha; }
  set alpha(v) { n.setAlpha(this[KEY].key, this[KEY].alpha = finiteOr(Number(v), 0)); }

  get text() { return n.text(this[KEY].key); }
  set text(v) { n.setText(this[KEY].key, String(v)); }

  getEffectCount() { return n.effectCount(this[KEY].key); }

  getEffect(x) {
    const {key} = this[KEY];
    if (typeof x === 'number' && !isPosition(x, Infinity)) return null;
    const reference = typeof x === 'number' ? n.effectAt(key, x) : n.effectByName(key, String(x));
    return reference === '' ? null : effectObjectOf(key, reference);
  }

  getParent() { return layerOrNull(n.parent(this[KEY].key)); }

  getChildren() { return allKeys().filter((key) => n.parent(key) === this[KEY].key).map(layerFor); }

  // The parent is a layer, a name or a position; without one the layer hangs on the scene. `true`, as the second or
  // third argument, keeps it where it is in the world.
  setParent(parent, attachment, adjustTransforms) {
    const {key} = this[KEY];
    const named = typeof parent === 'number' ? keyAt(parent) : isGiven(parent) ? keyOf(parent) : '';
    const parentKey = n.hasNode(named) ? named : '';
    const adjust = attachment === true || adjustTransforms === true;
    if (parentKey === key) {
      n.setParent(key, '', -1, false);
    } else if (n.setParent(key, parentKey, attachmentOf(parentKey, attachment), adjust)) {
      return;
    }
    throw new Error('Invalid parent configuration.');
  }

  getAnimation(name) { return timelineOf(this[KEY].timelines ??= new Map(), this[KEY].key, name); }
  getTextureAnimation() { return this[KEY].sheet ??= new Sheet(this[KEY].key); }
  getVideoTexture() { return this[KEY].video ??= new Video(this[KEY].key); }

  // Its particles, else its sound.
  play() { n.particle(this[KEY].key, 'play') || n.soundPlay(this[KEY].key); }
  pause() { n.particle(this[KEY].key, 'pause') || n.soundPause(this[KEY].key); }
  stop() { n.particle(this[KEY].key, 'stop') || n.soundStop(this[KEY].key); }
  isPlaying() {
    const {key} = this[KEY];
    return n.hasParticles(key) ? n.particle(key, 'isPlaying') : n.soundPlaying(key);
  }

  emitParticles(count = 0) { n.particle(this[KEY].key, 'emit', count); }

  get instance() {
    const {key} = this[KEY];
    return n.hasParticles(key) ? this[KEY].instance ??= new ParticleInstance(key) : undefined;
  }

  get volume() { return n.hasSound(this[KEY].key) ? n.soundVolume(this[KEY].key) : this[KEY].volume; }
  set volume(v) { n.soundSetVolume(this[KEY].key, this[KEY].volume = finiteOr(Number(v), 0)); }

  get muted() { return n.hasSound(this[KEY].key) ? n.soundMuted(this[KEY].key) : this[KEY].muted; }
  set muted(v) { n.soundSetMuted(this[KEY].key, this[KEY].muted = !!v); }

  // Events of the scripts' own.
  on(event, fn) {
    if (typeof event !== 'string' || typeof fn !== 'function') return;
    cached(this[KEY].listeners ??= new Map(), event, () => []).push(fn);
  }

  emit(event, payload) {
    for (const fn of this[KEY].listeners?.get(event)?.slice() ?? []) fn(payload);
  }
}

// What the script of a keyed setting has as `thisObject`: its layer, with the setting's animation as the unnamed one.
function settingObjectOf(key, reference) {
  const layer = layerFor(key), setting = Object.create(layer);
  let own;
  lifetimes.set(setting, () => n.hasNode(key));
  return addMembers(setting, {
    getAnimation: (name) =>
        isGiven(name) && name !== '' ? layer.getAnimation(name) : own ??= new Timeline(SETTING_MARK + reference, ''),
  });
}
