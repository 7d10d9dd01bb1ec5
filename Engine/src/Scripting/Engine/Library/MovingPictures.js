// The sprite sheet or the video that a layer shows.

// Both are played alike, each through its own native.
class MovingPicture {
  constructor(native, layer) {
    const control = (operation, value) => native(layer, operation, value);
    standFor(this, {layer, control}, () => control('exists') !== 0);
  }

  get rate() { return this[KEY].control('rate'); }
  set rate(rate) { this[KEY].control('setRate', Number(rate)); }

  play() { this[KEY].control('play'); }
  pause() { this[KEY].control('pause'); }
  stop() { this[KEY].control('stop'); }
  isPlaying() { return this[KEY].control('isPlaying') !== 0; }
}

class Sheet extends MovingPicture {
  constructor(layer) { super(n.sheet, layer); }

  get name() { return n.sheetInfo(this[KEY].layer)?.[0] ?? ''; }
  get frameCount() { return num(n.sheetInfo(this[KEY].layer)?.[1]); }
  get duration() { return num(n.sheetInfo(this[KEY].layer)?.[2]); }
  get fps() { return num(n.sheetInfo(this[KEY].layer)?.[3]); }

  join() { this[KEY].control('join'); }  // back to the scene's clock
  getFrame() { return this[KEY].control('frame'); }
  setFrame(frame) { this[KEY].control('setFrame', Math.trunc(Number(frame))); }
}

const videoListeners = new Map();  // by the key of the layer

class Video extends MovingPicture {
  constructor(layer) { super(n.video, layer); }

  get duration() { return this[KEY].control('duration'); }
  get loop() { return this[KEY].control('loop') !== 0; }
  set loop(loop) { this[KEY].control('setLoop', loop ? 1 : 0); }

  getCurrentTime() { return this[KEY].control('time'); }
  setCurrentTime(seconds) { this[KEY].control('setTime', Number(seconds)); }

  // Called when a video that does not loop reaches its end.
  addEndedCallback(fn) {
    if (typeof fn === 'function') cached(videoListeners, this[KEY].layer, () => []).push(newCallback(fn));
  }
}

function notifyVideoEnded(layer) { runCallbacks(videoListeners.get(layer) ?? []); }
