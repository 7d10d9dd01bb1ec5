// Vec2, Vec3 and Vec4. Every operation gives a new vector, angles are degrees, and bad input becomes NaN.

const EPSILON = 0.00001;
const DEG2RAD = Math.PI / 180;
const RAD2DEG = 180 / Math.PI;

function isNumber(value) { return typeof value === 'number'; }

function numbersIn(text) { return text.trim().split(/[\s,]+/).map(parseFloat); }

// Four components, of whatever a constructor was given.
function componentsOf(a, b, c, d) {
  if (typeof a === 'string') {
    const [x = NaN, y = NaN, z = NaN, w = NaN] = numbersIn(a);
    return [x, y, z, w];
  }
  if (a instanceof Vec2) return [a.x, a.y, 0, 0];
  if (a instanceof Vec3) return [a.x, a.y, a.z, 0];
  if (a instanceof Vec4) return [a.x, a.y, a.z, a.w];
  if (typeof a === 'object' && a !== null) return [a.x, a.y, a.z, a.w].map((part) => Number.isFinite(part) ? part : 0);
  if (a === undefined) return [0, 0, 0, 0];
  const third = isNumber(c) ? c : isNumber(b) ? 0 : a;
  return [a, isNumber(b) ? b : a, third, isNumber(d) ? d : third];
}

class Vec2 {
  constructor(x, y) {
    if (typeof x !== 'number' || typeof y !== 'number') [x, y] = componentsOf(x, y);
    this.x = x;
    this.y = y;
  }

  dot(v) { return typeof v === 'number' ? (this.x + this.y) * v : this.x * v?.x + this.y * v?.y; }

  perpendicular() { return new Vec2(+this.y, -this.x); }

  angle() { return Math.atan2(this.y, this.x) * RAD2DEG; }

  // With a sign: counter-clockwise from this to v.
  angleBetween(v) { return Math.atan2(this.x * v?.y - this.y * v?.x, this.dot(v)) * RAD2DEG; }

  rotate(degrees) {
    const cos = Math.cos(degrees * DEG2RAD), sin = Math.sin(degrees * DEG2RAD);
    return new Vec2(this.x * cos - this.y * sin, this.x * sin + this.y * cos);
  }
}

class Vec3 {
  constructor(x, y, z) {
    if (typeof x !== 'number' || typeof y !== 'number' || typeof z !== 'number') [x, y, z] = componentsOf(x, y, z);
    this.x = x;
    this.y = y;
    this.z = z;
  }

  // The polar angle counts from +y, the azimuth about +y from +x.
  static fromSpherical(radius, polar, azimuth) {
    const ring = radius * Math.sin(polar * DEG2RAD);
    return new Vec3(
        ring * Math.cos(azimuth * DEG2RAD), radius * Math.cos(polar * DEG2RAD), ring * Math.sin(azimuth * DEG2RAD));
  }

  toSpherical() {
    const length = this.length();
    if (length === 0) return new Vec3(0, 0, 0);
    return new Vec3(length, Math.acos(this.y / length) * RAD2DEG, Math.atan2(this.z, this.x) * RAD2DEG);
  }

  dot(v) {
    return typeof v === 'number' ? (this.x + this.y + this.z) * v : this.x * v?.x + this.y * v?.y + this.z * v?.z;
  }

  cross(v) {
    return new Vec3(this.y * v?.z - this.z * v?.y, this.z * v?.x - this.x * v?.z, this.x * v?.y - this.y * v?.x);
  }

  refract(normal, eta) {
    const cos = this.dot(normal), k = 1 - eta * eta * (1 - cos * cos);
    if (k < 0) return new Vec3(0, 0, 0);
    const along = -(eta * cos + Math.sqrt(k));
    return zip3(this, normal, (own, other) => other * along + own * eta);
  }

  angleBetween(v) {
    const lengths = Math.sqrt(this.lengthSqr() * (v?.x * v?.x + v?.y * v?.y + v?.z * v?.z));
    return lengths === 0 ? 0 : Math.acos(Math.max(-1, Math.min(1, this.dot(v) / lengths))) * RAD2DEG;
  }
}

class Vec4 {
  constructor(x, y, z, w) {
    if (!isNumber(x) || !isNumber(y) || !isNumber(z) || !isNumber(w)) [x, y, z, w] = componentsOf(x, y, z, w);
    this.x = x;
    this.y = y;
    this.z = z;
    this.w = w;
  }

  dot(v) {
    if (typeof v === 'number') return (this.x + this.y + this.z + this.w) * v;
    return this.x * v?.x + this.y * v?.y + this.z * v?.z + this.w * v?.w;
  }
}

// The vector of f(own component, the operand's). The operand is a number or a vector; `neutral` stands in for what a
// Vec2 lacks.
function zip2(v, operand, f) {
  if (typeof operand === 'number') return new Vec2(f(v.x, operand), f(v.y, operand));
  return new Vec2(f(v.x, +operand?.x), f(v.y, +operand?.y));
}

function zip3(v, operand, f, neutral = NaN) {
  if (typeof operand === 'number') return new Vec3(f(v.x, operand), f(v.y, operand), f(v.z, operand));
  const z = operand?.z ?? (operand instanceof Vec2 ? neutral : NaN);
  return new Vec3(f(v.x, +operand?.x), f(v.y, +operand?.y), f(v.z, +z));
}

function zip4(v, operand, f, neutral = NaN) {
  if (isNumber(operand)) return new Vec4(f(v.x, operand), f(v.y, operand), f(v.z, operand), f(v.w, operand));
  const lacking = operand instanceof Vec2 ? neutral : NaN;
  return new Vec4(
      f(v.x, +operand?.x), f(v.y, +operand?.y), f(v.z, +(operand?.z ?? lacking)), f(v.w, +(operand?.w ?? lacking)));
}

const plus = (a, b) => a + b;
const minus = (a, b) => a - b;
const times = (a, b) => a * b;
const over = (a, b) => a / b;
const second = (a, b) => b;

// Not enumerable, as if they stood in the body of the class.
function addMethods(target, methods) {
  for (const name of Object.keys(methods)) {
    Object.defineProperty(target, name, {value: methods[name], writable: true, configurable: true});
  }
}

function addVectorMethods(Vec, components, zip) {
  const map = (v, f) => zip(v, 0, f);
  addMethods(Vec.prototype, {
    length() { return Math.sqrt(this.lengthSqr()); },
    lengthSqr() { return this.dot(this); },
    distance(v) { return Math.sqrt(this.distanceSqr(v)); },
    distanceSqr(v) { return zip(this, v, minus).lengthSqr(); },
    normalize() { return this.divide(this.length()); },

    copy() { return zip(this, this, second); },
    clone() { return this.copy(); },
    equals(v) { return v instanceof Vec && components.every((c) => Math.abs(this[c] - v[c]) < EPSILON); },
    isFinite() { return components.every((c) => Number.isFinite(this[c])); },
    toString() { return components.map((c) => String(this[c])).join(' '); },
    toConfigString() { return this.toString(); },

    negate() { return zip(this, -1, times); },
    add(f) { return zip(this, f, plus, 0); },
    subtract(f) { return zip(this, f, minus, 0); },
    multiply(f) { return zip(this, f, times, 1); },
    divide(f) { return zip(this, f, over, 1); },
    mod(v) { return zip(this, v, (a, b) => a - b * Math.floor(a / b)); },

    reflect(normal) {
      const twice = 2 * this.dot(normal);
      return zip(this, normal, (own, other) => own - other * twice);
    },
    project(onto) {
      const axis = zip(this, onto, second), lengthSqr = axis.lengthSqr();
      return lengthSqr === 0 ? new Vec() : axis.multiply(this.dot(axis) / lengthSqr);
    },
    mix(other, amount) { return this.add(zip(zip(this, other, (from, to) => to - from), amount, times)); },

    min(v) { return zip(this, v, Math.min); },
    max(v) { return zip(this, v, Math.max); },
    clamp(low, high) { return this.min(high).max(low); },
    abs() { return map(this, Math.abs); },
    sign() { return map(this, Math.sign); },
    round() { return map(this, Math.round); },
    floor() { return map(this, Math.floor); },
    ceil() { return map(this, Math.ceil); },
    fract() { return map(this, (a) => a - Math.floor(a)); },
    step(edge) { return zip(this, edge, (a, b) => a < b ? 0 : 1); },
    smoothStep(low, high) {
      const width = zip(zip(this, high, second), low, minus);
      return map(zip(this, low, minus).divide(width).clamp(0, 1), (t) => t * t * (3 - 2 * t));
    },
  });
}

addVectorMethods(Vec2, ['x', 'y'], zip2);
addVectorMethods(Vec3, ['x', 'y', 'z'], zip3);
addVectorMethods(Vec4, ['x', 'y', 'z', 'w'], zip4);
