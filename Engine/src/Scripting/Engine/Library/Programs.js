// The entry points: how the engine starts a script and calls its handlers (../ScriptLibrary.h). What a handler throws
// is reported under its name and goes no further.

const CURSOR_EVENTS = ['cursorClick', 'cursorDown', 'cursorEnter', 'cursorLeave', 'cursorMove', 'cursorUp'];
const BUTTON_EVENTS = ['cursorClick', 'cursorDown', 'cursorUp'];
const MEDIA_EVENTS = [
  'mediaPlaybackChanged',
  'mediaPropertiesChanged',
  'mediaStatusChanged',
  'mediaTimelineChanged',
  'mediaThumbnailChanged',
];
const MEDIA_COLORS = ['primaryColor', 'secondaryColor', 'tertiaryColor', 'textColor', 'highContrastColor'];
const CAPABILITIES = ['update', ...CURSOR_EVENTS, 'animationEvent'];  // by their bits

// What the engine has to tell a script that has a handler of this name. For listeners, eight bits higher.
function capabilityOf(name) {
  const bit = CAPABILITIES.indexOf(name);
  return bit < 0 ? 0 : 1 << bit;
}

// A program is what its callbacks know as their owner, with the handlers of the script.
function guard(entry, program, argument) {
  const handler = program.h[entry];
  if (typeof handler !== 'function') return undefined;
  const outer = runningOwner;
  runningOwner = program;
  let answer;
  try {
    answer = handler(argument);
  } catch (e) {
    reportError(entry, e);
  }
  runningOwner = outer;
  lastOwner = program;
  return answer;
}

function dispatch(name, program, event) {
  guard(name, program, event);
  runListeners(program, name, event);
}

// Each script has a scene of its own, which knows who makes a layer.
function sceneOfScript(layerKey, hooks) {
  const workshopId = () => {
    try {
      return hooks.wid?.();
    } catch {
      return undefined;
    }
  };
  return addMembers(Object.create(sceneProxy), {
    createLayer: (configuration) => createLayer(configuration, layerKey, workshopId()),
  });
}

// Runs a script's top level. The program is what the other entry points are given. `sp` holds what the scene file says of
// the script's own properties.
function make(factory, layerName, animationIndex, effectReference, settingReference, sp) {
  const layerKey = layerName === '' || n.hasNode(layerName) ? layerName : n.resolve(layerName);
  const thisLayer = layerName === '' ? undefined : layerFor(layerKey);
  const thisObject = animationIndex >= 0 ? animationLayerOf(layerKey, animationIndex) :
      effectReference !== ''             ? effectObjectOf(layerKey, effectReference) :
      settingReference !== ''            ? settingObjectOf(layerKey, settingReference) :
                                           thisLayer;
  const hooks = {}, program = newOwner(layerName || 'scene'), builder = propertiesBuilder(sp), outer = runningOwner;
  runningOwner = program;

  let h;
  try {
    h = factory(
        thisLayer, thisObject, sceneOfScript(layerKey, hooks), () => builder, sp, moduleNamespace, moduleNamed, hooks);
  } catch (e) {
    const plain = new Error(describe(e));
    plain.stack = stackOf(e);
    throw plain;
  } finally {
    runningOwner = outer;
    lastOwner = program;
  }

  for (const name of CAPABILITIES) {
    if (typeof h[name] === 'function') program.caps |= capabilityOf(name);
  }
  return Object.assign(program, {layerKey, h});
}

function noticeLanguage(program) { guard('applyGeneralSettings', program, {language: host.language}); }

// The scene has stood for as long as a script runs, so it is loaded as soon as the script knows its user's choices.
function userNotices(program, hasScene) {
  noticeLanguage(program);
  if (hasScene) guard('applyUserProperties', program, {...host.properties});
  runListeners(program, 'load');
}

// The engine makes the value anew for each call, so a handler may change it in place.
function runInit(program, value) {
  if (audioBuffers.length > 0) refreshAudio();
  return guard('init', program, value);
}

// Runs for each script in each frame: what has nothing to do is not even called.
function evaluate(program, value, timersRan) {
  if (toldAudio) refreshAudio();
  if (!timersRan && (host.time >= toldDue || timerWasCancelled)) runTimers();
  const {update} = program.h, outer = runningOwner;
  if (update === undefined) return undefined;
  runningOwner = program;
  let answer;
  try {
    answer = update(value);
  } catch (e) {
    reportError('update', e);
  }
  runningOwner = outer;
  lastOwner = program;
  return answer;
}

function cursorEvent(program, index, button) {
  const name = CURSOR_EVENTS[index];
  if (program.h[name] === undefined && program.listeners[name] === undefined) return;

  const local = n.cursorData(program.layerKey, button === 0 && BUTTON_EVENTS.includes(name));
  const worldPosition = host.worldCursor.copy();
  const event = {
    button,
    normalizedPosition: new Vec2(host.cursorX, host.cursorY),
    worldPosition,
    position: worldPosition,
    localPosition: toVec3(local),
  };
  if (local.length > 3) event.hitBox = local[3];

  shortcutBudget = 1;
  try {
    dispatch(name, program, event);
  } finally {
    shortcutBudget = Infinity;
  }
}

function mediaJson(program, text) {
  let event;
  try {
    event = JSON.parse(text);
  } catch (e) {
    return reportError('unreadable media payload', e);
  }
  if (typeof event?.type !== 'string') return reportError('untyped media payload', 'media event has no readable type');
  for (const name of MEDIA_COLORS) {
    if (Array.isArray(event[name])) event[name] = colorOf(event[name]);
  }
  if (MEDIA_EVENTS.includes(event.type)) dispatch(event.type, program, event);
}

function mediaThumbnail(program, ...colors) {
  const type = 'mediaThumbnailChanged';
  dispatch(type, program, {type, primaryColor: toVec3(colors), textColor: toVec3(colors.slice(3)), hasThumbnail: true});
}

// After an interrupt. It calls nothing that a script could have replaced.
function resetTransient(interruptsBeforeDrop) {
  shortcutBudget = Infinity;
  return blameRunningCallback(interruptsBeforeDrop);
}

function animationEvent(program, name, frame, ownLayer) {
  const event = {name, frame};
  if (ownLayer) guard('animationEvent', program, event);
  runListeners(program, 'animationEvent', event);
}

function resizeProgram(program, initialised) {
  const size = new Vec2(host.width, host.height);
  if (initialised) guard('resizeScreen', program, size);
  runListeners(program, 'resizeScreen', size);
}

const entryPoints = {
  hostUpdate,
  setProps,
  make,
  evaluate,
  runUpdateListeners: (program) => runListeners(program, 'update'),
  cursorEvent,
  animationEvent,
  mediaJson,
  mediaThumbnail,
  resizeProgram,
  applyProps: (program, changed) => guard('applyUserProperties', program, changed),
  destroyProgram: (program) => guard('destroy', program),
  notifyEnded: notifyAnimationLayerEnded,
  noticeLanguage,
  resetTransient,
  runInit,
  userNotices,
  notifyVideoEnded,
  runTimers() {
    if (toldAudio) refreshAudio();
    runTimers();
  },
};
