// The canvas is 320 by 180, a frame lasts 62.5 ms, and the user property "MyColor" is "1 0 0".
import * as nothing from 'constructor';
import {expandColor, hsv2rgb, rgb2hsv} from 'WEColor';

test('what the host tells comes through whatever a script does', function*() {
  expect([engine.canvasSize, canvasSize, engine.screenResolution], Array(3).fill(new Vec2(320, 180)));
  expect([engine.isLandscape(), engine.isPortrait(), input.cursorScreenPosition], [true, false, new Vec2(160, 90)]);
  const before = engine.runtime;
  engine.runtime = 'mine';
  expect(engine.runtime, 'mine');
  Object.freeze(engine);
  engine = null;
  yield;
  expect([engine.runtime, engine.frametime], [before + 0.0625, 0.0625]);
});

test('the time of day is that of the clock on the wall', () => {
  const now = new Date();
  const apart = Math.abs(engine.timeOfDay - (now.getHours() * 60 + now.getMinutes()) / 1440);
  expect(Math.min(apart, 1 - apart), 0, 'the difference', 0.01);
});

test('the scene answers for user properties that it has no member for', () => {
  expect([scene.mycolor, thisScene.MYCOLOR, engine.userProperties.MyColor], Array(3).fill('1 0 0'));
  thisScene.note = 1;
  expect([scene.note, scene.other], [1, undefined]);
});

test('stored values are copies, in two scopes', () => {
  expect(localStorage.set('k', new Vec3(1, 2, 3), 'GLOBAL'), new Vec3(1, 2, 3));
  localStorage.set('k', 'all', localStorage.LOCATION_GLOBAL);
  expect([localStorage.get('k'), localStorage.get('k', 'global')], [{x: 1, y: 2, z: 3}, 'all']);
  localStorage.set('k', () => {});
  expect(
      [localStorage.get('k'), localStorage.remove('k'), localStorage.delete('k', 'global')], [undefined, false, true]);

  for (const location of ['global', 'screen']) localStorage.set('\ud800', '\udc00', location);
  localStorage.clear('screen');
  expect([localStorage.get('\ud800'), localStorage.get('\ud800', 'global')], [undefined, '\udc00']);
  localStorage.clear();
  expect(localStorage.get('\ud800', 'global'), undefined);
});

test('the storage refuses what it cannot keep', () => {
  expectThrows(() => localStorage.set(5, 1), 'TypeError: LocalStorageSet key not a string.');
  for (const [key, value] of [['k', 'x'.repeat(1e5)], ['k', '\u20ac'.repeat(1e5)], ['\u{1f319}'.repeat(1025), 1]]) {
    expectThrows(() => localStorage.set(key, value), 'Error: LocalStorageSet failed, possibly out of memory.');
  }
});

test('colours go round', () => {
  for (const [rgb, hsv] of [
           [new Vec3(1, 0, 0), new Vec3(0, 1, 1)],
           [new Vec3(0.25, 0.5, 0.375), new Vec3(5 / 12, 0.5, 0.5)],
           [new Vec3(0.5, 0, 1), new Vec3(0.75, 1, 1)],
           [new Vec3(1, 0, 0.5), new Vec3(11 / 12, 1, 1)],
           [new Vec3(0, 0, 0), new Vec3(0, 0, 0)],
  ]) {
    expect([rgb2hsv(rgb), hsv2rgb(hsv)], [hsv, rgb]);
  }
  expect(hsv2rgb(new Vec3(-0.1, 1, 1)), new Vec3(0, 0, 0));
  expect(expandColor({x: 1, y: NaN}), new Vec3(255, 0, 0));
  expect(WEVector.vectorAngle2(WEVector.angleVector2(-120)), -120);
  expect([WEMath.smoothStep(1, 3, 1.5), WEMath.fract(-0.25), nothing], [0.15625, 0.75, undefined]);
});

test('a member that does not apply is a plain value', () => {
  const ghost = thisScene.getLayer('nobody');
  Object.assign(ghost, {perspective: 'yes', pointsize: -3, intensity: 2, volume: 0.5, alpha: 'abc'});
  expect([ghost.perspective, ghost.pointsize, ghost.intensity, ghost.volume, ghost.alpha], ['yes', -3, 2, 0.5, 0]);
  expect([ghost.scale, ghost.getBoneTransform(0), ghost.getAnimationLayer('walk').blendtime], [new Vec3(1), null, 0.5]);
  expect([ghost, thisLayer, Object.create(thisLayer), null].map(engine.isObjectValid), [false, true, false, false]);
});

test('a layer tells its own listeners', () => {
  const heard = [];
  thisLayer.on('ping', (payload) => {
    heard.push(payload);
    thisLayer.on('ping', () => heard.push('late'));
  });
  thisScene.getLayer(0).emit('ping', 1);
  expect(heard, [1]);
});

test('sound buffers are limited', () => {
  expect([16, 32, 48].map((size) => engine.registerAudioBuffers(size).left.length), [16, 32, 64]);
  for (let i = 3; i < 1024; ++i) engine.registerAudioBuffers(16);
  expectThrows(() => engine.registerAudioBuffers(16), 'RangeError: Too many audio buffer registrations');
});
