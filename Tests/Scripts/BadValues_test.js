// What makes no sense, written into every member of the layers of menagerie.json, with frames drawn in between.

function writable(object) {
  const names = [];
  for (let o = object; o !== Object.prototype; o = Object.getPrototypeOf(o)) {
    names.push(...Object.getOwnPropertyNames(o).filter((name) => Object.getOwnPropertyDescriptor(o, name).set));
  }
  return names;
}

test('members', function*() {
  const layers = thisScene.enumerateLayers(), layer = (name) => thisScene.getLayer(name), arm = layer('arm');
  const material = layer('picture').getEffect(0).getMaterial(0), sparks = layer('sparks');
  const players = [
    layer('mover').getAnimation('slide'), layer('runner').getTextureAnimation(), arm.getAnimationLayer(0),
    layer('film').getVideoTexture()
  ];
  const objects = [...layers, ...players, sparks.instance, scene].map((object) => [object, writable(object)]);

  for (const bad of [NaN, Infinity, -Infinity, 1e39, 3e38, -1e30, 2 ** 31, -1, 1e-40, 0, '\ud800']) {
    for (const [object, names] of objects) {
      for (const name of names) object[name] = bad;
    }
    for (const each of layers) each.visible = true;
    for (const player of players) {
      player.play();
      (player.setFrame ?? player.setCurrentTime).call(player, bad);
    }
    material.color = [bad, bad, bad];
    sparks.emitParticles(bad);
    arm.setBoneTransform(1, Array(16).fill(bad));
    arm.applyBonePhysicsImpulse(1, bad, bad);
    arm.setBlendShapeWeight(0, bad);
    thisScene.setCameraTransforms({eye: bad, center: bad, up: bad, zoom: bad});
    yield;
    yield;
  }
});
