test('constructors take numbers, texts and other objects', () => {
  for (const [made, text] of [
           [new Vec2(), '0 0'],
           [new Vec3(5), '5 5 5'],
           [new Vec3(1, 2), '1 2 0'],
           [new Vec4(1, 2), '1 2 0 0'],
           [new Vec4(1, 2, 3), '1 2 3 3'],
           [new Vec3('1, 2'), '1 2 NaN'],
           [new Vec3(' 4 5px 6 '), '4 5 6'],
           [new Vec3({x: '1', y: 2, z: Infinity}), '0 2 0'],
           [new Vec3(new Vec2(1, NaN)), '1 NaN 0'],
           [new Mat3('1 2 3,4 5 6, 7 8 9'), '1 2 3 4 5 6 7 8 9'],
           [new Mat3([1, 2, 3]), '1 0 0 0 1 0 0 0 1'],
           [new Mat3(Mat4.fromScale(2)), '1 0 0 0 1 0 0 0 1'],
  ]) {
    expect(made.toConfigString(), text);
  }
});

test('a Vec2 leaves the other components alone in arithmetic only', () => {
  expect(new Vec4(1, 2, 3, 4).subtract(new Vec2(1, 1)), new Vec4(0, 1, 3, 4));
  expect(new Vec3(1, 2, 3).multiply(new Vec2(2, 2)), new Vec3(2, 4, 3));
  expect(new Vec4(1, 2, 3, 4).add(new Vec3(1, 1, 1)), new Vec4(2, 3, 4, NaN));
  expect(new Vec3(1, 1, 1).distanceSqr(new Vec2(0, 0)), NaN);
});

test('what has no direction', () => {
  expect(new Vec3().normalize().isFinite(), false);
  expect(new Vec3(1).project(new Vec3()), new Vec3());
  expect(new Vec3(1).angleBetween(new Vec3()), 0);
  expect(new Vec3().toSpherical(), new Vec3());
  expect(Mat4.compose(new Vec3(), new Vec3(), new Vec3(1, 0, 1)).decompose().rotation.isFinite(), true);
  const upright = Mat4.fromEuler(30, 90, 50);
  expect(Mat4.fromEuler(upright.extractEuler()).equals(upright), true);
});

test('only translation changes a matrix in place', () => {
  const matrix = new Mat4(), copy = matrix.copy();
  matrix.translate(new Vec3(9, 9, 9));
  expect(matrix.translation(new Vec2(1, 2)) === matrix, true);
  expect([matrix.translation(), copy.translation()], [new Vec3(1, 2, 0), new Vec3()]);
  expect(matrix.multiply(new Vec3(1, 2, 3)), undefined);
});

test('equal is near and of the same class', () => {
  const v = new Vec2(1, 2);
  expect([v.equals(v.add(9e-6)), v.equals(v.add(2e-5)), v.equals(new Vec3(1, 2, 0))], [true, false, false]);
});

test('no operation throws for bad input', () => {
  for (const Class of [Vec2, Vec3, Vec4, Mat3, Mat4]) {
    for (const [receiver, methods] of [[Class, Class], [new Class(), Class.prototype]]) {
      for (const name of Object.getOwnPropertyNames(methods)) {
        if (name === 'constructor' || typeof methods[name] !== 'function') continue;
        for (const bad of [undefined, null, 'text', {}]) receiver[name](bad, bad, bad);
      }
    }
  }
});

test('only the components are enumerated', () => {
  const names = [];
  for (const object of [new Vec3(), new Mat4()]) {
    for (const name in object) names.push(name);
  }
  expect(names, ['x', 'y', 'z', 'm']);
});

test('the library keeps its classes when a script takes the global ones', () => {
  const Original = Vec3;
  globalThis.Vec3 = globalThis.__WEVec3 = null;
  expect(thisLayer.origin instanceof Original && __WEVec3 === Original, true);
  globalThis.Vec3 = Original;
});
