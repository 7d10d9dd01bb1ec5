// Keyframe animations: of a layer, of one of its settings, or of the scene.

const SETTING_MARK = '\u0003';  // before the reference of a setting, in place of a layer's key

class Timeline {
  constructor(layer, name) { standFor(this, {layer, name}, () => this.op('exists') !== 0); }

  op(operation, value) { return n.timeline(this[KEY].layer, this[KEY].name, operation, value); }

  get name() { return this[KEY].name; }
  get fps() { return this.op('fps'); }
  get frameCount() { return this.op('frameCount'); }
  get duration() { return inSeconds(this.frameCount, this.fps); }
  get rate() { return this.op('rate'); }
  set rate(rate) {
    if (Number.isFinite(rate)) this.op('setRate', rate);
  }

  play() { this.op('play'); }
  pause() { this.op('pause'); }
  stop() { this.op('stop'); }
  isPlaying() { return this.op('isPlaying') !== 0; }
  getFrame() { return this.op('frame'); }
  setFrame(frame) {
    if (Number.isFinite(frame)) this.op('setFrame', frame);
  }
}

function inSeconds(frames, fps) { return fps > 0 ? frames / fps : 0; }

// One object per name. Without a name, it is the first animation that has none.
function timelineOf(timelines, layer, name) {
  const text = isGiven(name) ? String(name) : '';
  return cached(timelines, text, () => new Timeline(layer, text));
}
