// The library begins here. Its files are joined into one function, in the order of ../CMakeLists.txt, so each sees the
// names of all others and no script sees any. The function is given `n`, the natives (../Natives/), and `runJobs`.
//
// This file: what scripts write, as the natives take it.

const {__WEVec2: Vec2, __WEVec3: Vec3, __WEVec4: Vec4, __WEMat4: Mat4, Mat3} = globalThis;

const RAD = Math.PI / 180;
const DEG = 180 / Math.PI;

function num(x) { return typeof x === 'number' ? x : 0; }

function finiteOr(value, fallback) { return Number.isFinite(value) ? value : fallback; }

function isObject(v) { return typeof v === 'object' && v !== null; }

function isGiven(v) { return v !== undefined && v !== null; }

function isVecLike(v) { return v instanceof Vec3 || v instanceof Vec2 || v instanceof Vec4; }

function parseNumbers(text) { return text.trim().split(/[\s,]+/).map((piece) => finiteOr(parseFloat(piece), 0)); }

// Three numbers of a vector, of a text, or of one number that stands for all.
function vec3Parts(v) {
  if (typeof v === 'object' && v !== null) {
    const {x, y, z} = v;
    return [typeof x === 'number' ? x : 0, typeof y === 'number' ? y : 0, typeof z === 'number' ? z : 0];
  }
  if (typeof v !== 'string') return [num(v), num(v), num(v)];
  const [x = 0, y = 0, z = 0] = parseNumbers(v);
  return [x, y, z];
}

function vec2Parts(v) { return vec3Parts(v).slice(0, 2); }

// Sixteen numbers, or null for what is no matrix.
function matrixParts(v) {
  const elements = Array.isArray(v) ? v : isObject(v) ? v.m : null;
  return elements?.length === 16 ? Array.from(elements) : null;
}

function toVec2(a) { return new Vec2(a[0], a[1]); }

function toVec3(a) { return new Vec3(a[0], a[1], a[2]); }

// Of an array, or of what vec3Parts takes.
function colorOf(v) {
  if (v instanceof Vec3) return v;
  return Array.isArray(v) ? new Vec3(num(v[0]), num(v[1]), num(v[2])) : toVec3(vec3Parts(v));
}

// How a kind of member is sent to a native that takes numbers, and read from the array that one gives.
const FLAG = {
  send: (v) => [v ? 1 : 0],
  read: (a) => a[0] !== 0
};
const NUMBER = {
  send: (v) => [Number(v)],
  read: (a) => a[0]
};
const INTEGER = {
  send: (v) => [Math.trunc(Number(v))],
  read: (a) => a[0]
};
const PAIR = {
  send: vec2Parts,
  read: toVec2
};
const TRIPLE = {
  send: vec3Parts,
  read: toVec3
};
const WORD = {
  send: (v) => [String(v)],
  read: (a) => a[0]
};

// Calls define(name, kind) for a table of rows [kind, 'names between blanks'].
function forEachMember(table, define) {
  for (const [kind, names] of table) {
    for (const name of names.trim().split(/\s+/)) define(name, kind);
  }
}
