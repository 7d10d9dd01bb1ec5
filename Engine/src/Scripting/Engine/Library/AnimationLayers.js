// The animations that play on a puppet, one over the other.

// By the key of the puppet's layer: the objects by serial, and placeholders by the name that the puppet lacks.
const animationLayers = new Map();

function animationLayersOf(layer) {
  return cached(animationLayers, layer, () => ({bySerial: new Map(), placeholders: new Map()}));
}

// A placeholder gives the fallback, and ignores what it is told.
function controlAnimation(animation, operation, fallback, value) {
  const {layer, reference, serial} = animation[KEY];
  return serial < 0 ? fallback : n.puppet(layer, reference, operation, value, true);
}

class AnimationLayer {
  constructor(layer, serial, name) {
    const state = {layer, serial, name, reference: '#' + serial, endedListeners: []};
    standFor(this, state, () => controlAnimation(this, 'exists', 0) !== 0);
  }

  get name() {
    const {layer, reference, serial, name} = this[KEY];
    return serial < 0 ? name : n.puppetName(layer, reference, true);
  }
  get fps() { return controlAnimation(this, 'fps', 0); }
  get frameCount() { return controlAnimation(this, 'frameCount', 1); }
  get duration() { return inSeconds(this.frameCount, this.fps); }

  play() { controlAnimation(this, 'play'); }
  pause() { controlAnimation(this, 'pause'); }
  stop() { controlAnimation(this, 'stop'); }
  isPlaying() { return controlAnimation(this, 'isPlaying', 0) !== 0; }
  getFrame() { return controlAnimation(this, 'frame', 0); }
  setFrame(frame) {
    if (Number.isFinite(frame)) controlAnimation(this, 'setFrame', 0, frame);
  }
  getCurrentTime() { return inSeconds(this.getFrame(), this.fps); }

  addEndedCallback(fn) {
    if (this[KEY].serial >= 0 && typeof fn === 'function') this[KEY].endedListeners.push(newCallback(fn));
  }
  removeEndedCallback(fn) {
    const listeners = this[KEY].endedListeners, place = listeners.findIndex((listener) => listener.fn === fn);
    if (place >= 0) listeners.splice(place, 1);
  }
}

for (const [name, setter, kind, fallback] of [
         ['rate', 'setRate', NUMBER, 1],
         ['blend', 'setBlend', NUMBER, 1],
         ['blendtime', 'setBlendTime', NUMBER, 0.5],
         ['visible', 'setVisible', FLAG, 1],
         ['additive', 'setAdditive', FLAG, 0],
         ['blendin', 'setBlendIn', FLAG, 0],
         ['blendout', 'setBlendOut', FLAG, 0],
]) {
  addMembers(AnimationLayer.prototype, {
    get[name]() { return kind.read([controlAnimation(this, name, fallback)]); },
    set[name](v) {
      if (kind === FLAG || Number.isFinite(v)) controlAnimation(this, setter, 0, ...kind.send(v));
    },
  });
}

function countAnimationLayers(layer) { return n.puppet(layer, '', 'layerCount'); }

// x is a name or a position or, with bySerial, "#" and a serial.
function animationLayerOf(layer, x, bySerial) {
  const reference = String(x), {bySerial: known, placeholders} = animationLayersOf(layer);
  const serial =
      countAnimationLayers(layer) > 0 ? n.puppet(layer, reference, 'serial', undefined, bySerial === true) : -1;
  const make = () => new AnimationLayer(layer, serial, reference);
  return serial >= 0 ? cached(known, serial, make) : cached(placeholders, reference, make);
}

// x is the name of an animation or a configuration; what `overrides` has is laid over that.
function createAnimationLayer(layer, x, overrides, single) {
  const configured = isObject(x) && !(x instanceof AnimationLayer);
  const text = configured ? JSON.stringify(x) : x;
  if (typeof text !== 'string' || text === '') return null;
  const options = isObject(overrides) ? JSON.stringify(overrides) : typeof overrides === 'string' ? overrides : '';
  const serial = n.puppetCreate(layer, configured, text, options, single);
  if (serial < 0) return null;
  animationLayersOf(layer).placeholders.clear();
  return animationLayerOf(layer, '#' + serial, true);
}

function serialToDestroy(layer, x) {
  if (x instanceof AnimationLayer) return x[KEY].layer === layer ? x[KEY].serial : -1;
  return typeof x === 'number' && countAnimationLayers(layer) > 0 ? n.puppet(layer, '', 'serialAt', Math.trunc(x)) : -1;
}

// x is a name, which means all that bear it, a position or the object.
function destroyAnimationLayer(layer, x) {
  const ask = (serial, operation) => n.puppet(layer, '#' + serial, operation, undefined, true);
  if (typeof x === 'string') {
    if (n.puppet(layer, x, 'destroyNamed') === 0) return false;
  } else {
    const serial = serialToDestroy(layer, x);
    if (serial < 0 || ask(serial, 'destroy') === 0) return false;
  }
  const {bySerial} = animationLayersOf(layer);
  for (const serial of bySerial.keys()) {
    if (ask(serial, 'index') < 0) bySerial.delete(serial);
  }
  return true;
}

function notifyAnimationLayerEnded(layer, serial, removed) {
  const known = animationLayers.get(layer)?.bySerial, animation = known?.get(serial);
  if (animation === undefined) return;
  const listeners = animation[KEY].endedListeners;
  callAll('layer-ended notice', listeners.slice(), (listener) => {
    const destroyed = animationLayers.get(layer)?.bySerial.get(serial) !== animation;
    if (!destroyed && listeners.includes(listener)) runCallback(listener);
  });
  if (removed) known.delete(serial);
}
