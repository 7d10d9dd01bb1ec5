// What scripts can import.

const MediaPlaybackEvent = Object.freeze({PLAYBACK_STOPPED: 0, PLAYBACK_PLAYING: 1, PLAYBACK_PAUSED: 2});

function clamp(v, low, high) { return Math.min(Math.max(v, low), high); }

function smoothstep(from, to, v) {
  const t = clamp((v - from) / (to - from), 0, 1);
  return t * t * (3 - 2 * t);
}

const WEMath = {
  mix: (a, b, v) => a + (b - a) * v,
  lerp: (x, y, a) => x * (1 - a) + y * a,
  clamp,
  saturate: (v) => clamp(v, 0, 1),
  step: (edge, v) => v < edge ? 0 : 1,
  sign: Math.sign,
  fract: (v) => v - Math.floor(v),
  smoothstep,
  smoothStep: smoothstep,
  deg2rad: RAD,
  rad2deg: DEG,
};

function finiteParts(v) { return [finiteOr(v?.x, 0), finiteOr(v?.y, 0), finiteOr(v?.z, 0)]; }

const WEColor = {
  rgb2hsv(color) {
    const [r, g, b] = finiteParts(color);
    const high = Math.max(r, g, b), span = high - Math.min(r, g, b);
    const sextant = span === 0 ? 0 :
        high === r             ? (g - b) / span % 6 :
        high === g             ? (b - r) / span + 2 :
                                 (r - g) / span + 4;
    return new Vec3(sextant / 6 + (sextant < 0 ? 1 : 0), high === 0 ? 0 : span / high, high);
  },

  hsv2rgb(color) {
    const [h, s, v] = finiteParts(color);
    const sextant = Math.floor(h * 6), f = h * 6 - sextant;
    if (sextant < 0) return new Vec3(0, 0, 0);
    const p = v * (1 - s), q = v * (1 - s * f), t = v * (1 - s * (1 - f));
    return toVec3([[v, t, p], [q, v, p], [p, v, t], [p, q, v], [t, p, v]][sextant % 6] ?? [v, p, q]);
  },

  normalizeColor: (color) => toVec3(finiteParts(color)).divide(255),
  expandColor: (color) => toVec3(finiteParts(color)).multiply(255),
};

const WEVector = {
  angleVector2: (degrees) => new Vec2(Math.cos(degrees * RAD), Math.sin(degrees * RAD)),
  vectorAngle2: (direction) => toVec2(finiteParts(direction)).angle(),
};

const modules = {
  __proto__: null,
  WEMath,
  WEColor,
  WEVector,
  Vec2,
  Vec3,
  Vec4,
  Mat3,
  Mat4,
  MediaPlaybackEvent
};

function moduleNamespace(name) { return modules[name]; }

function moduleNamed(name) {
  if (name in modules) return modules[name];
  throw new Error(`Cannot find module '${name}'`);
}
