// Calls each native with what makes no sense in each place, after arguments that get it as far as they can.
(n) => {
  const gone = n.createFromTemplate('models/picture.json', '', '');
  n.destroyLayer(gone);
  const detached = new Float32Array(9), revoked = Proxy.revocable([], {});
  detached.buffer.transfer();
  revoked.revoke();
  let victim = '';
  const destroying = {
    toString() {
      n.destroyLayer(victim);
      return victim = n.createFromTemplate('models/picture.json', '', '');
    },
  };
  const bad = [
    undefined,
    null,
    NaN,
    Infinity,
    -Infinity,
    1e39,
    -1,
    2 ** 31,
    2 ** 53,
    '',
    '\0',
    '\ud800',
    'x'.repeat(1.1e6),
    Symbol(),
    10n,
    gone,
    Object.create(null),
    revoked.proxy,
    detached,
    destroying,
    new Array(1000),
    Array(16).fill(NaN),
    [1e39, destroying],
    {shapes: [null, {vertexBuffer: detached}]},
  ];

  const key = n.resolve, effect = n.effectAt(key('picture'), 0);
  const each = (words, make) => words.split(' ').map(make);
  const model = n.modelDataCreate(
      {vertexBuffer: new Float32Array(9), vertexFormat: ['position'], material: 'materials/solid.json'});
  const sensible = {
    storage: each('get set delete', (operation) => [operation, 'global', 'key', '1']),
    createFromTemplate: [['models/picture.json', key('picture'), '1']],
    createText: [['{"text": "a"}', key('picture')]],
    setParent: [[key('picture'), key('arm'), 0, true]],
    attachmentMatrix: [[key('arm'), 0]],
    attachmentTexture: [[key('picture'), key('arm'), 0]],
    setText: [[key('words'), 'a']],
    setTextStyle: each('font pointsize padding maxrows anchor outlinecolor', (style) => [key('words'), style, '1']),
    setLayerFlag: each('brightness colorBlendMode', (flag) => [key('picture'), flag, 1]),
    setLight: each('light color radius', (member) => [key('lamp'), member, 1, 1, 1]),
    soundSetVolume: [[key('tone'), 1]],
    setSoundMember: each('playbackmode mintime', (member) => [key('tone'), member, 1]),
    puppet: each(
        'setRate setBlend setBlendTime setFrame serialAt', (operation) => [key('arm'), 'rest', operation, 1, false]),
    puppetCreate: [[key('arm'), true, '{"animation": 2}', '{}', true]],
    bone: each(
        'parent world setWorld setLocal impulse reset shapeWeight setShapeWeight', (op) => [key('arm'), op, 0, [1]]),
    timeline: each('setRate setFrame', (operation) => [key('mover'), 'slide', operation, 1]),
    sheet: each('setRate setFrame', (operation) => [key('runner'), operation, 1]),
    video: each('setRate setTime', (operation) => [key('film'), operation, 1]),
    particle: [[key('sparks'), 'emit', 1]],
    setParticleInstance: each('rate count controlpoint0', (member) => [key('sparks'), member, 1, 1, 1]),
    effectMaterialByName: [[effect, 'a']],
    materialConstant: [[effect, 0, 'color']],
    setMaterialConstant: [[effect, 0, 'color', [1]]],
    setMaterialProperty: [[effect, 'color', [1], true]],
    executeMaterialFunction: [[effect, 'wipe']],
    setCameraTransforms: [[15, 0, 0, 1, 0, 0, 0, 0, 1, 0, 1]],
    setSceneGeneral: each('zoom bloomhdriterations clearcolor', (name) => [name, 1, 1, 1]),
    modelDataUpdate: [[model, {}, true]],
    modelDataLayer: [[model, key('picture')]],
  };

  for (const [name, native] of Object.entries(n)) {
    native();
    for (const given of sensible[name] ?? [[key('picture'), 1, 1]]) {
      for (let place = 0; place < given.length; ++place) {
        for (const value of bad) {
          try {
            native(...given.with(place, value));
          } catch (e) {
            if (!/^(modelData|particle$)/.test(name) || e instanceof InternalError) throw `${name} threw ${e}`;
          }
        }
      }
    }
  }
  return Object.keys(n).length + ' natives survived';
}
