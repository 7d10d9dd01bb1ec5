// setTimeout and setInterval, on the scene's clock: they stand still while it is paused.

let timers = [];
let timerWasCancelled = false;  // since the last pass
const cancelFunctions = new WeakSet();

// What the engine knows: until then, and without sound to follow, it does not call scripts that have no "update".
let toldDue = Infinity;
let toldAudio = false;

function tellHost() {
  let due = Infinity;
  for (const timer of timers) {
    if (!timer.dead) due = Number.isNaN(timer.due) ? -Infinity : Math.min(due, timer.due);
  }
  const audio = audioBuffers.length > 0;
  if (due === toldDue && audio === toldAudio) return;
  toldDue = due;
  toldAudio = audio;
  n.waiting(due, audio);
}

// Gives the function that cancels it.
function addTimer(fn, delay, repeat) {
  const milliseconds = Number(delay), period = milliseconds > 0 ? milliseconds / 1000 : 0;
  const timer = {callback: newCallback(fn), due: host.time + period, period, repeat: repeat && period > 0, dead: false};
  timers.push(timer);
  if (!(timer.due >= toldDue)) tellHost();

  const cancel = () => {
    timer.dead = timerWasCancelled = true;
  };
  cancelFunctions.add(cancel);
  return cancel;
}

function cancelTimer(cancel) {
  if (cancelFunctions.has(cancel)) cancel();
}

function runTimers() {
  const now = host.time;
  timerWasCancelled = false;
  callAll('timer pass', timers, (timer) => {
    if (timer.dead || timer.due > now) return;
    // An interval that is late does not catch up.
    timer.due = timer.due + timer.period > now ? timer.due + timer.period : now + timer.period;
    timer.dead = !timer.repeat || isDropped(timer.callback);
    runCallback(timer.callback);
  });
  timers = timers.filter((timer) => !timer.dead);
  tellHost();
}

const timerFunctions = {
  setTimeout: (fn, delay) => addTimer(fn, delay, false),
  setInterval: (fn, delay) => addTimer(fn, delay, true),
  clearTimeout: cancelTimer,
  clearInterval: cancelTimer,
};

Object.assign(engine, timerFunctions);
