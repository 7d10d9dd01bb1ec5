// What every script of the scene sees, besides the vectors and matrices.

// For scripts to share what they like.
const shared = {
  STARTS_WITH: 0,
  END_WITH: 1,
  userPropertyCategories: new Map(),

  offsetedStartAni(animation, percentage = 1) {
    animation.play();
    animation.setFrame(animation.frameCount * percentage);
  },

  // Gives a function that starts it at once instead.
  delayedStartAni(animation, delay) {
    let started = false;
    const start = () => {
      if (started) return;
      started = true;
      engine.clearTimeout(timer);
      animation.play();
    };
    const timer = engine.setTimeout(start, delay);
    return start;
  },
};

const console = {};
for (const name of 'log error warn info debug trace dir assert group groupCollapsed groupEnd'.split(' ')) {
  console[name] = () => {};
}

for (const [name, value] of Object.entries({engine, input, shared, localStorage})) {
  Object.defineProperty(globalThis, name, {value, enumerable: true});
}

Object.assign(globalThis, timerFunctions, {
  scene: sceneProxy,
  console,
  IModelData,
  WEMath,
  WEColor,
  WEVector,
  MediaPlaybackEvent,
  isRunningInEditor: false,
  editorInfo: [],
  debugMode: false,
  logInterrupts: false,
  tips: false,
});
