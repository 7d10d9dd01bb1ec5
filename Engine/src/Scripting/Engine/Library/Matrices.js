// Mat3, which places things in the plane, and Mat4, which places them in space. `m` holds column after column, and a
// matrix transforms the column vector on its right. Angles are degrees.

function elementsOf(source, Mat, side) {
  const given = source instanceof Mat ? source.m : typeof source === 'string' ? numbersIn(source) : source;
  if (Array.isArray(given) && given.length === side * side) return given.slice();
  return tabulate(side, (row, column) => row === column ? 1 : 0);
}

function tabulate(side, element) {
  const m = [];
  for (let column = 0; column < side; ++column) {
    for (let row = 0; row < side; ++row) m.push(element(row, column));
  }
  return m;
}

function applied(m, vector) {
  const side = vector.length;
  return vector.map((unused, row) => {
    let sum = 0;
    for (let column = 0; column < side; ++column) sum += m[column * side + row] * vector[column];
    return sum;
  });
}

function product(a, b, side) {
  return tabulate(side, (row, column) => {
    let sum = 0;
    for (let k = 0; k < side; ++k) sum += a[k * side + row] * b[column * side + k];
    return sum;
  });
}

// The determinant of what is left without the rows and columns whose bits are set.
function minor(m, side, rowsTaken, columnsTaken) {
  let column = 0;
  while (columnsTaken & 1 << column) ++column;
  if (column >= side) return 1;
  let sum = 0, sign = 1;
  for (let row = 0; row < side; ++row) {
    if (rowsTaken & 1 << row) continue;
    sum += sign * m[column * side + row] * minor(m, side, rowsTaken | 1 << row, columnsTaken | 1 << column);
    sign = -sign;
  }
  return sum;
}

// Of anything: what it lacks is NaN.
function xyz(v) { return [+v?.x, +v?.y, +v?.z]; }

function factorsOf(scale) { return isNumber(scale) ? [scale, scale, scale] : xyz(scale); }

class Mat3 {
  constructor(source) { this.m = elementsOf(source, Mat3, 3); }

  static fromTranslation(v) { return new Mat3([1, 0, 0, 0, 1, 0, +v?.x, +v?.y, 1]); }

  static fromScale(v) {
    const [x, y] = factorsOf(v);
    return new Mat3([x, 0, 0, 0, y, 0, 0, 0, 1]);
  }

  static fromRotation(degrees) {
    const cos = Math.cos(degrees * DEG2RAD), sin = Math.sin(degrees * DEG2RAD);
    return new Mat3([cos, sin, 0, -sin, cos, 0, 0, 0, 1]);
  }

  static fromBasis(right, up) { return new Mat3([+right?.x, +right?.y, 0, +up?.x, +up?.y, 0, 0, 0, 1]); }

  static fromMat4(matrix) { return new Mat3(tabulate(3, (row, column) => +matrix?.m?.[column * 4 + row])); }

  static compose(translation, rotation, scale) {
    return Mat3.fromTranslation(translation).rotate(rotation).scale(scale);
  }

  // Reads it or, given a vector, changes it in place.
  translation(v) {
    if (!(v instanceof Vec2)) return new Vec2(this.m[6], this.m[7]);
    this.m[6] = v.x;
    this.m[7] = v.y;
    return this;
  }

  angle() { return Math.atan2(this.m[0], -this.m[1]) * RAD2DEG; }

  translate(v) { return this.multiply(Mat3.fromTranslation(v)); }

  rotate(degrees) { return this.multiply(Mat3.fromRotation(degrees)); }

  transformPoint(v) { return new Vec2(...applied(this.m, [+v?.x, +v?.y, 1])); }

  transformDirection(v) { return new Vec2(...applied(this.m, [+v?.x, +v?.y, 0])); }

  decompose() {
    const m = this.m, sign = minor(m, 3, 1 << 2, 1 << 2) < 0 ? -1 : 1;
    const width = sign * Math.hypot(m[0], m[1]);
    return {
      translation: this.translation(),
      rotation: width === 0 ? 0 : Math.atan2(sign * m[1], sign * m[0]) * RAD2DEG,
      scale: new Vec2(width, Math.hypot(m[3], m[4])),
    };
  }
}

class Mat4 {
  constructor(source) { this.m = elementsOf(source, Mat4, 4); }

  static fromTranslation(v) {
    const matrix = new Mat4();
    matrix.translation(v);
    return matrix;
  }

  static fromScale(v) {
    const [x, y, z] = factorsOf(v);
    return new Mat4([x, 0, 0, 0, 0, y, 0, 0, 0, 0, z, 0, 0, 0, 0, 1]);
  }

  static fromRotation(degrees, axis) {
    const {x, y, z} = new Vec3(...xyz(axis)).normalize();
    const cos = Math.cos(degrees * DEG2RAD), sin = Math.sin(degrees * DEG2RAD), rest = 1 - cos;
    return Mat4.fromBasis(
        new Vec3(cos + rest * x * x, rest * y * x + sin * z, rest * z * x - sin * y),
        new Vec3(rest * x * y - sin * z, cos + rest * y * y, rest * z * y + sin * x),
        new Vec3(rest * x * z + sin * y, rest * y * z - sin * x, cos + rest * z * z));
  }

  // Turns about x, then y, then z. Takes three numbers or a vector.
  static fromEuler(x, y, z) {
    const radians = (typeof x === 'object' ? xyz(x) : [x, y, z]).map((degrees) => degrees * DEG2RAD);
    const [cx, cy, cz] = radians.map(Math.cos), [sx, sy, sz] = radians.map(Math.sin);
    return Mat4.fromBasis(
        new Vec3(cy * cz, cy * sz, -sy), new Vec3(sx * sy * cz - cx * sz, sx * sy * sz + cx * cz, sx * cy),
        new Vec3(cx * sy * cz + sx * sz, cx * sy * sz - sx * cz, cx * cy));
  }

  static fromBasis(right, up, forward) {
    return new Mat4([...xyz(right), 0, ...xyz(up), 0, ...xyz(forward), 0, 0, 0, 0, 1]);
  }

  // The view of a camera.
  static lookAt(eye, center, up) {
    const from = new Vec3(...xyz(eye));
    const ahead = new Vec3(...xyz(center)).subtract(from).normalize();
    const side = ahead.cross(up).normalize(), above = side.cross(ahead);
    const turn = Mat4.fromBasis(side, above, ahead.negate()).transpose();
    return turn.translation(new Vec3(-side.dot(from), -above.dot(from), ahead.dot(from)));
  }

  static compose(translation, rotation, scale) {
    return Mat4.fromTranslation(translation).multiply(Mat4.fromEuler(rotation)).scale(scale);
  }

  // Reads it or, given a vector, changes it in place.
  translation(v) {
    if (!(v instanceof Vec3 || v instanceof Vec2)) return new Vec3(this.m[12], this.m[13], this.m[14]);
    this.m[12] = v.x;
    this.m[13] = v.y;
    this.m[14] = v instanceof Vec3 ? v.z : 0;
    return this;
  }

  translate(v) { return this.multiply(Mat4.fromTranslation(v instanceof Vec2 ? v : new Vec3(...xyz(v)))); }

  rotate(degrees, axis) { return this.multiply(Mat4.fromRotation(degrees, axis)); }

  transformPoint(v) { return new Vec3(...applied(this.m, [...xyz(v), 1])); }

  transformDirection(v) { return new Vec3(...applied(this.m, [...xyz(v), 0])); }

  // The roll is read with the turn about z undone, so it holds also when looking straight up or down.
  extractEuler() {
    const m = this.m;
    const yaw = Math.atan2(m[1], m[0]), pitch = Math.atan2(-m[2], Math.hypot(m[6], m[10]));
    const cos = Math.cos(yaw), sin = Math.sin(yaw);
    const roll = Math.atan2(sin * m[8] - cos * m[9], cos * m[5] - sin * m[4]);
    return new Vec3(roll * RAD2DEG, pitch * RAD2DEG, yaw * RAD2DEG);
  }

  normalMatrix() { return Mat3.fromMat4(this).inverse().transpose(); }

  decompose() {
    const axes = [this.right(), this.up(), this.forward()], lengths = axes.map((axis) => axis.length());
    if (minor(this.m, 4, 1 << 3, 1 << 3) < 0) lengths[0] = -lengths[0];
    const turn = Mat4.fromBasis(...axes.map((axis, i) => lengths[i] === 0 ? axis : axis.divide(lengths[i])));
    return {translation: this.translation(), rotation: turn.extractEuler(), scale: new Vec3(...lengths)};
  }
}

function addMatrixMethods(Mat, side, Vec) {
  const column = (m, c) => new Vec3(m[c * side], m[c * side + 1], m[c * side + 2]);
  addMethods(Mat, {identity: () => new Mat()});
  addMethods(Mat.prototype, {
    copy() { return new Mat(this); },
    equals(other) { return other instanceof Mat && this.m.every((e, i) => Math.abs(e - other.m[i]) < EPSILON); },
    toString() { return this.m.join(' '); },
    toConfigString() { return this.toString(); },

    right() { return column(this.m, 0); },
    up() { return column(this.m, 1); },
    forward() { return column(this.m, 2); },

    add(other) { return new Mat(this.m.map((element, i) => element + other?.m?.[i])); },
    subtract(other) { return new Mat(this.m.map((element, i) => element - other?.m?.[i])); },
    multiply(f) {
      if (f instanceof Mat) return new Mat(product(this.m, f.m, side));
      if (f instanceof Vec) return new Vec(...applied(this.m, [f.x, f.y, f.z, f.w].slice(0, side)));
      return isNumber(f) ? new Mat(this.m.map((element) => element * f)) : undefined;
    },
    scale(v) { return this.multiply(Mat.fromScale(v)); },

    transpose() { return new Mat(tabulate(side, (r, c) => this.m[r * side + c])); },
    determinant() { return minor(this.m, side, 0, 0); },
    inverse() {
      const factor = 1 / this.determinant();
      return new Mat(tabulate(side, (r, c) => ((r + c) % 2 ? -factor : factor) * minor(this.m, side, 1 << c, 1 << r)));
    },
  });
}

addMatrixMethods(Mat3, 3, Vec3);
addMatrixMethods(Mat4, 4, Vec4);
