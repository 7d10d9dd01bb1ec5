// Timers and listeners. They run inside the call of whichever script comes next, so each answers for its own time: one
// that is interrupted too often in a row is dropped, and the script whose call it was goes on. A script that keeps
// setting new ones that hang loses all that it has, and all that it sets later.

// Interrupts count as in a row up to this distance: a script that lost its call to one sets the next a frame later.
const FRAMES_BETWEEN_INTERRUPTS = 2;

let runningCallback = null;
let runningOwner = null;  // of the script whose top level or handler runs
let lastOwner = null;     // of the one that ran last: the promise jobs that it left run after it

// What the timers and listeners of one script have in common.
function newOwner(name) {
  return {name, caps: 0, listeners: Object.create(null), lateCallbacks: 0, lastLate: null, lateInFrame: 0, dropped: false};
}

function newCallback(fn) {
  const owner = runningCallback?.owner ?? runningOwner ?? lastOwner;
  return {fn, owner, interrupts: 0, dropped: false, maker: runningCallback};
}

function isDropped(callback) { return callback.dropped || callback.owner.dropped; }

function runCallback(callback, argument) {
  // One that hands its work on to a new one before it hangs hands on its record as well.
  if (callback.maker !== null) {
    callback.interrupts = callback.maker.interrupts;
    callback.dropped = callback.maker.dropped;
    callback.maker = null;
  }
  const {fn} = callback, outer = runningCallback;
  if (isDropped(callback) || typeof fn !== 'function') return;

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

// After an interrupt: how many in a row that makes for the callback that was running, if one was. Or the name of its
// script, when it is one too many of that script's callbacks.
function blameRunningCallback(limit) {
  const callback = runningCallback;
  runningCallback = runningOwner = null;
  if (callback === null) return undefined;
  callback.dropped = ++callback.interrupts >= limit;

  const {owner} = callback;
  if (host.frame - owner.lateInFrame > FRAMES_BETWEEN_INTERRUPTS) owner.lateCallbacks = 0;
  if (callback.interrupts === 1 && callback !== owner.lastLate) owner.dropped = ++owner.lateCallbacks >= limit;
  owner.lastLate = callback;
  owner.lateInFrame = host.frame;
  return owner.dropped ? owner.name : callback.interrupts;
}

// Those that the list has now; the first to throw ends the run.
function runCallbacks(callbacks, argument) {
  for (let i = 0, count = callbacks.length; i < count; ++i) runCallback(callbacks[i], argument);
}

// A script's listeners for the events of the scene. They are its own: they run when it is told of the event.
function addListener(event, fn) {
  if (typeof event !== 'string' || typeof fn !== 'function') return;
  const callback = newCallback(fn), {owner} = callback;
  (owner.listeners[event] ??= []).push(callback);
  owner.caps |= capabilityOf(event) << 8;
  n.listenerAdded();
}

function runListeners(owner, event, argument) {
  const listeners = owner.listeners[event];
  if (listeners === undefined) return;
  try {
    runCallbacks(listeners, argument);
  } catch (e) {
    reportError(event, e);
  }
}
