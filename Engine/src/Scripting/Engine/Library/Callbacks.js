// Timers and listeners. They run inside the call of whichever script comes next, so each answers for its own time: one
// that is interrupted too often in a row is dropped, and the script whose call it was goes on.

let runningCallback = null;

function newCallback(fn) { return {fn, interrupts: 0, dropped: false, maker: runningCallback}; }

function runCallback(callback, argument) {
  // One that hands its work on to a new one before it hangs hands on its record as well.
  if (callback.maker !== null) {
    callback.interrupts = callback.maker.interrupts;
    callback.dropped = callback.maker.dropped;
    callback.maker = null;
  }
  const {fn} = callback, outer = runningCallback;
  if (callback.dropped || typeof fn !== 'function') return;

  // Promise jobs belong to whoever left them. In a late call runJobs throws, so the callback stays the running one.
  runJobs();
  runningCallback = callback;
  try {
    fn(argument);
  } finally {
    runJobs();
    runningCallback = outer;
    callback.interrupts = 0;
  }
}

// After an interrupt: how many in a row that makes for the callback that was running, if one was.
function blameRunningCallback(limit) {
  const callback = runningCallback;
  runningCallback = null;
  if (callback === null) return undefined;
  callback.dropped = ++callback.interrupts >= limit;
  return callback.interrupts;
}

// Those that the list has now; the first to throw ends the run.
function runCallbacks(callbacks, argument) {
  for (let i = 0, count = callbacks.length; i < count; ++i) runCallback(callbacks[i], argument);
}

const sceneListeners = Object.create(null);  // by event

function addListener(event, fn) {
  if (typeof event === 'string' && typeof fn === 'function') (sceneListeners[event] ??= []).push(newCallback(fn));
}

function runListeners(event, argument) {
  const listeners = sceneListeners[event];
  if (listeners === undefined) return;
  try {
    runCallbacks(listeners, argument);
  } catch (e) {
    reportError(event, e);
  }
}
