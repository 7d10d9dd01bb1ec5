// Every member of the library, on the layers of menagerie.json.

const layer = (name) => thisScene.getLayer(name);
const picture = layer('picture'), arm = layer('arm');

// A member that is wired to nothing has no value before it is written; one that a binding undoes loses it a frame
// later.
function* keeps(object, members) {
  for (const [name, value] of Object.entries(members)) {
    if (object[name] === undefined || alike(object[name], value, 1e-4))
      throw new Error(`${name} is ${object[name]} already`);
    object[name] = value;
  }
  yield;
  yield;
  for (const [name, value] of Object.entries(members)) expect(object[name], value, name);
}

// Each name, with the opposite of the flag that it has or with a number of its own.
function others(object, names) {
  return Object.fromEntries(names.split(/\s+/).map((name, i) => {
    const value = object[name];
    return [
      name,
      typeof value === 'boolean' ? !value :
          value instanceof Vec3  ? new Vec3(0.25, 0.5, 1 / (i + 2)) :
          value instanceof Vec2  ? new Vec2(3, 4 + i) :
                                   (i + 3) / 64
    ];
  }));
}

function* playsPausesAndStops(player) {
  for (const [operation, playing] of [['pause', false], ['play', true], ['stop', false], ['play', true]]) {
    player[operation]();
    yield;
    expect(player.isPlaying(), playing, 'playing after ' + operation);
  }
}

function* until(holds) {
  while (!holds()) yield;
}

test('the pointer arrives', () => until(() => shared.entered));

test('layers are found', () => {
  const names = 'picture mover runner film words sparks arm lamp tone eye script'.split(' ');
  expect(thisScene.enumerateLayers().map(({name}) => name), names);
  expect([thisScene.getLayerCount(), thisScene.getLayerIndex('arm'), thisScene.getLayerIndex('nobody')], [11, 6, -1]);
  for (const found
           of [thisScene.getLayer(6), thisScene.getObject('arm'), thisScene.getSprite('arm'),
               scene.getLayerByID('7')]) {
    expect(found === arm, true);
  }
  expect(
      [thisScene.getLayer(1.5), thisScene.getLayer(11), scene.getLayerByID(' '), scene.getLayerByID(99)],
      Array(4).fill(null));
  expect([thisScene.getInitialLayerConfig(picture).size, picture.originalOrigin], ['20 10', new Vec3(32, 24, 0)]);

  expect([thisScene.sortLayer(arm, NaN), thisScene.getLayerIndex(arm)], [true, 0]);
  thisScene.sortLayer('arm', 6);
  expect(thisScene.getLayer(6) === arm, true);
});

test('every kind of layer has a place', function*() {
  for (const name of ['runner', 'film', 'words', 'sparks', 'lamp', 'tone', 'eye']) {
    yield* keeps(layer(name), {
      origin: new Vec3(40, 30, 2),
      scale: new Vec3(2, 3, 1),
      angles: new Vec3(10, 20, 30),
      parallaxDepth: new Vec2(0.25, 0.5),
      sortorder: -7,
      visible: !layer(name).visible
    });
    layer(name).visible = name !== 'eye';
  }
});

test('an image', function*() {
  yield* keeps(picture, {
    name: 'painting',
    size: new Vec2(30, 12),
    color: new Vec3(0.25, 0.5, 1),
    alpha: 0.75,
    alignment: 'topleft',
    colorBlendMode: 3,
    ...others(picture, `brightness perspective copybackground nointerpolation clampuvs ledsource castshadow solid
                        disablepropagation`),
  });
  expect(layer('painting') === picture, true);
  picture.alignment = 'center';
  picture.origin = '1 2';
  expect(picture.getTransformMatrix().translation(), new Vec3(1, 2, 0));
});

test('turning', () => {
  picture.angles = new Vec3(0, 0, 90);
  picture.rotateObjectSpace(new Vec3(Math.PI / 2, 0, 0));
  expect(picture.angles, new Vec3(90, 0, 90));
  for (const [turning, ahead] of [[picture, 1], [layer('eye'), -1]]) {
    turning.lookAt(turning.origin.add(new Vec3(3, 4, 0)));
    expect(Mat4.fromEuler(turning.angles).forward(), new Vec3(0.6, 0.8, 0).multiply(ahead));
  }
  picture.lookAtYaw(picture.origin.add(new Vec3(3, 4, 3)));
  expect(picture.angles, new Vec3(0, 45, 0));
  picture.angles = 0;
});

test('parents and attachments', function*() {
  picture.setParent('arm', true);
  expect(
      [picture.getParent() === arm, arm.getChildren()[0] === picture, picture.origin],
      [true, true, new Vec3(-63, -46, 0)]);
  expectThrows(() => arm.setParent(picture), 'Error: Invalid parent configuration.');
  expectThrows(() => picture.setParent(picture), 'Error: Invalid parent configuration.');
  expect(picture.getParent(), null);

  expect([arm.getAttachmentIndex('hand'), arm.getAttachmentIndex('foot')], [0, -1]);
  expect([arm.getAttachmentOrigin('hand'), arm.getAttachmentAngles(0)], [new Vec3(114, 48, 0), new Vec3()]);
  picture.origin = new Vec3(114, 48, 0);
  yield;
  expect(picture.transformAttachmentToTexture(arm, 'hand').translation(), new Vec2(14.5 / 30, 6.5 / 12));
  expect(picture.transformAttachmentToTexture(99, 'hand'), null);

  picture.origin = 0;
  picture.setParent(arm, 'hand');
  yield;
  expect(picture.getTransformMatrix().translation(), new Vec3(114, 48, 0));
  picture.setParent(99);
  expect(picture.getParent(), null);
});

test('an effect', function*() {
  const effect = picture.getEffect('shade'), material = effect.getMaterial(0);
  expect([picture.getEffectCount(), picture.getEffect(0) === effect, picture.getEffect(1)], [1, true, null]);
  expect(
      [effect.getMaterialCount(), effect.getMaterial(1), effect.getMaterial('none'), effect.name],
      [1, null, null, 'shade']);
  expect([engine.isObjectValid(effect), material.color], [true, new Vec3(1, 0.5, 0)]);
  material.color = '0 0.25 1';
  material.unknown = 3;
  expect([material.getConstant('color'), material.unknown], [new Vec3(0, 0.25, 1), 3]);
  effect.setMaterialProperty('color', [1, NaN, '0.5']);
  expect(material.color, new Vec3(1, 0, 0.5));
  expect([effect.executeMaterialFunction('wipe'), effect.executeMaterialFunction('none')], [true, false]);
  yield* keeps(effect, {visible: false, name: 'mine'});
  expect(picture.visible, true);
});

test('a timeline', function*() {
  const slide = layer('mover').getAnimation('slide');
  expect(
      [slide.name, slide.fps, slide.frameCount, slide.duration, engine.isObjectValid(slide)],
      ['slide', 10, 20, 2, true]);
  slide.setFrame(10);
  yield;
  yield;
  expect([thisScene.getAnimation('slide').getFrame(), layer('mover').origin.x], [10, 50]);
  yield* keeps(slide, {rate: 0.125});
  yield* playsPausesAndStops(slide);
  expect(engine.isObjectValid(picture.getAnimation()), false);
});

test('a sprite sheet', function*() {
  const sheet = layer('runner').getTextureAnimation();
  expect(
      [sheet.name, sheet.frameCount, sheet.fps * sheet.duration, engine.isObjectValid(sheet)], ['runner', 2, 2, true]);
  yield* playsPausesAndStops(sheet);
  sheet.pause();
  sheet.setFrame(1.5);
  yield* keeps(sheet, {rate: 2});
  expect(sheet.getFrame(), 1);
  sheet.join();
  expect([sheet.isPlaying(), engine.isObjectValid(picture.getTextureAnimation())], [true, false]);
});

test('a video', function*() {
  const video = layer('film').getVideoTexture();
  expect([engine.isObjectValid(video), engine.isObjectValid(picture.getVideoTexture())], [true, false]);
  yield* until(() => video.duration > 0);
  expect(video.duration, 1);
  yield* playsPausesAndStops(video);
  video.pause();
  video.setCurrentTime(0.75);
  yield* keeps(video, {rate: 2, loop: false});
  expect(video.getCurrentTime(), 0.75);
  let ended = false;
  video.addEndedCallback(() => ended = true);
  video.play();
  yield* until(() => ended);
});

test('a text', function*() {
  const words = layer('words');
  yield* keeps(words, {
    text: 'Gr\u00fc\u00dfe',
    font: 'systemfont_consolas',
    horizontalalign: 'right',
    verticalalign: 'top',
    anchor: 'topleft',
    depthtest: words.depthtest === 'enabled' ? 'disabled' : 'enabled',
    maxrows: 3,
    maxwidth: 90,
    pointsize: 5,
    alpha: 0.5,
    ...others(
        words, `color padding spacing dropshadowoffset backgroundcolor outlinecolor dropshadowcolor backgroundbrightness
                      outlinethickness blursize dropshadowsize dropshadowopacity limitwidth limitrows limituseellipsis
                      blockalign opaquebackground msdf outline blur dropshadow`),
  });
  Object.assign(words, {pointsize: 0, maxwidth: NaN, horizontalalign: 'middle', text: 'a\ud800'});
  expect([words.pointsize, words.maxwidth, words.horizontalalign, words.text], [5, 90, 'left', 'a\ufffd']);
});

test('particles', function*() {
  const sparks = layer('sparks');
  const points = [0, 1, 2, 3, 4, 5, 6, 7].map((i) => `controlpoint${i} controlpointangle${i}`).join(' ');
  yield*
      keeps(
          sparks.instance, others(sparks.instance, 'alpha size count speed lifetime rate brightness colorn ' + points));
  expect([engine.isObjectValid(sparks.instance), picture.instance], [true, undefined]);
  sparks.pause();
  sparks.stop();
  expect(sparks.isPlaying(), false);
  sparks.emitParticles(3);
  sparks.play();
  yield;
  expect(sparks.isPlaying(), true);
});

test('a light', function*() {
  const lamp = layer('lamp');
  yield* keeps(lamp, {
    light: 'lspot',
    ...others(lamp, `color intensity radius exponent innercone outercone density volumetricsexponent cascadedistance0
                     cascadedistance1 cascadedistance2 lightsourcesize controlpoint usecookie castvolumetrics castshadow`),
  });
});

test('a sound', function*() {
  const tone = layer('tone');
  expect(tone.volume, 0.5);
  yield* playsPausesAndStops(tone);
  yield* keeps(tone, {
    playbackmode: 'random',
    ...others(tone, 'volume muted mintime maxtime attenuation mindistance muteineditor startsilent spatialization'),
  });
});

test('bones and blend shapes', function*() {
  expect(
      [arm.getBoneCount(), arm.getBoneIndex('elbow'), arm.getBoneIndex(1), arm.getBoneParentIndex('elbow')],
      [2, 1, -1, 0]);
  expect([arm.getBoneTransform('elbow').translation(), arm.getBoneTransform('knee')], [new Vec3(94, 48, 0), null]);
  arm.setLocalBoneTransform(0, Mat4.fromScale(2));
  arm.setLocalBoneOrigin(0, '1 2 0');
  arm.setLocalBoneAngles('shoulder', new Vec3(0, 0, Math.PI / 2));
  expect([arm.getLocalBoneOrigin(0), arm.getLocalBoneAngles(0)], [new Vec3(1, 2, 0), new Vec3(0, 0, Math.PI / 2)]);
  expect(arm.getLocalBoneTransform(0).decompose().scale, new Vec3(1));
  arm.setBoneTransform('elbow', Mat4.fromTranslation(new Vec2(10, 20)));
  arm.setBoneTransform('elbow', 'no matrix');
  expect(arm.getBoneTransform(1).translation(), new Vec3(10, 20, 0));
  arm.applyBonePhysicsImpulse('elbow', new Vec3(1, 0, 0));
  arm.resetBonePhysicsSimulation();

  arm.setBlendShapeWeight('flex', 0.5);
  expect([arm.getBlendShapeIndex('flex'), arm.getBlendShapeWeight(0), arm.getBlendShapeWeight('none')], [0, 0.5, 0]);
});

test('animation layers', function*() {
  const missing = arm.getAnimationLayer('wave');
  expect([engine.isObjectValid(missing), missing.name, missing.frameCount], [false, 'wave', 1]);
  const wave = arm.createAnimationLayer('wave', {name: 'wave'});
  expect(
      [arm.getAnimationLayer('wave') === wave, arm.getAnimationLayer(0).name, arm.getAnimationLayerCount()],
      [true, 'rest', 2]);
  expect([wave.name, wave.fps, wave.frameCount, wave.duration], ['wave', 20, 2, 0.1]);
  yield* playsPausesAndStops(wave);
  wave.pause();
  wave.setFrame(1);
  expect([wave.getFrame(), wave.getCurrentTime()], [1, 0.05]);
  yield* keeps(wave, others(wave, 'rate blend blendtime visible additive blendin blendout'));
  expect(
      [arm.destroyAnimationLayer(wave), arm.destroyAnimationLayer(wave), engine.isObjectValid(wave)],
      [true, false, false]);

  const once = arm.playSingleAnimation({animation: 2}), heard = [], never = () => heard.push('removed');
  once.addEndedCallback(() => once.removeEndedCallback(never));
  once.addEndedCallback(never);
  once.addEndedCallback(() => heard.push('ended'));
  yield* until(() => !engine.isObjectValid(once));
  expect([heard, arm.createAnimationLayer('none')], [['ended'], null]);

  for (const name of ['twin', 'twin', 'last']) arm.createAnimationLayer('wave', {name});
  expect(
      [arm.destroyAnimationLayer('twin'), arm.destroyAnimationLayer(1), arm.getAnimationLayerCount()], [true, true, 1]);
});

test('a listener hears each frame once', function*() {
  let frames = 0;
  thisScene.on('update', () => ++frames);
  yield;
  yield;
  expect(frames, 2);
});

test('layers are made and destroyed', function*() {
  const image = thisScene.createLayer({
    image: 'models/picture.json',
    name: 'new',
    parent: picture,
    origin: '1 2 3',
    angles: new Vec3(0, 0, Math.PI / 2),
    size: 6,
    scale: 2,
    color: '1 0 0',
    alpha: 0.5,
    visible: false,
    parallaxDepth: '0 1',
    alignment: 'left',
  });
  expect([layer('new') === image, image.getParent() === picture, image.template], [true, true, 'models/picture.json']);
  expect(
      [image.originalOrigin, image.angles, image.size, image.scale],
      [new Vec3(1, 2, 3), new Vec3(0, 0, 90), new Vec2(6), new Vec3(2)]);
  expect(
      [image.color, image.alpha, image.visible, image.parallaxDepth], [new Vec3(1, 0, 0), 0.5, false, new Vec2(0, 1)]);
  expect(image.alignment, 'left');

  const text = scene.createLayer({text: {value: 7}, pointsize: {value: 3}, maxwidth: 'wide', parent: {name: 'new'}});
  expect([text.text, text.pointsize, text.getParent() === image], ['7', 3, true]);
  yield;
  expect([thisScene.destroyLayer('arm'), thisScene.destroyLayer('new')], [false, true]);
  expect([image, text, arm].map(engine.isObjectValid), [false, false, true]);

  expectThrows(() => thisScene.createLayer({}), 'Error: Unable to create layer: ');
  expectThrows(() => thisScene.createLayer(5), 'Error: Unable to create layer: 5');
  expectThrows(() => thisScene.createLayer({model: 'text'}), 'Error: Unable to create model layer');
});

test('model data', function*() {
  const shape = {
    vertexBuffer: new Float32Array([0, 0, 0, 9, 0, 0, 0, 6, 0]),
    vertexFormat: [IModelData.POSITION],
    material: 'materials/solid.json',
    isVertexBufferDynamic: true
  };
  const model = thisScene.createModelData(shape), drawn = thisScene.createLayer({model, solid: false});
  expect([drawn.size, drawn.solid], [new Vec2(9, 6), false]);
  model.applyData({boundingBoxMins: [0, 0, 0], boundingBoxMaxs: new Vec3(4, 5, 0)});
  expect(drawn.size, new Vec2(4, 5));
  expectThrows(
      () => model.applyData({vertexBuffer: new Float32Array(18)}), 'SyntaxError: Vertex buffer size cannot increase');
  expectThrows(() => model.replaceData(shape), 'SyntaxError: IModelData.replace cannot be called in update.');
  expectThrows(() => model.applyData.call(new IModelData(1, {})), 'TypeError: Invalid ModelData receiver');
  expectThrows(
      () => thisScene.createModelData({...shape, get material() { return shape.vertexBuffer.buffer.transfer(), ''; }}),
      'SyntaxError: Detached or resized model buffer');
  yield;
  thisScene.destroyModelData(model);
  thisScene.destroyLayer(drawn);
  thisScene.destroyLayer(thisScene.createLayer(model));
  thisScene.destroyModelData(model.toConfigString());
  expectThrows(() => thisScene.createLayer(model), 'Error: Unable to create model layer');
  expect(String(atTheTopLevel), 'SyntaxError: createModelData cannot be called from global scope.');
});

let atTheTopLevel;
try {
  thisScene.createModelData({});
} catch (e) {
  atTheTopLevel = e;
}

test('the camera and the general settings', function*() {
  const {up} = thisScene.getCameraTransforms();
  thisScene.setCameraTransforms({eye: '1 2 3', center: new Vec3(1, 2, 0), zoom: 2});
  thisScene.setCameraTransforms({eye: NaN});
  expect(thisScene.getCameraTransforms(), {eye: new Vec3(1, 2, 3), center: new Vec3(1, 2, 0), up, zoom: 2});

  const names = Object.keys(scene).filter((name) => typeof scene[name] !== 'function');
  expect(names.length, 47);
  yield*
      keeps(
          thisScene,
          {...others(scene, names.join(' ')), bloomhdriterations: 3, fov: 40, perspectiveoverridefov: 60, farz: 500});
  thisScene.fov = 'wide';
  expect(scene.fov, 40);
});

test('the host', function*() {
  expect(
      [localStorage.set('kept', [1]), localStorage.get('kept'), engine.timeOfDay < 1, scene.SPEED],
      [[1], [1], true, 1]);
  engine.openUserShortcut('notes');
  expectThrows(() => engine.openUserShortcut('none'), 'ReferenceError: Unknown user property \'none\'');
  const bands = engine.registerAudioBuffers(32);
  yield;
  expect(bands.average.length, 32);
});

export function cursorEnter() { shared.entered = true; }
