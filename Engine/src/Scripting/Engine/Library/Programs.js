// The entry points: how the engine starts a script and calls its handlers (../ScriptLibrary.h). What a handler throws
// is reported under its name and goes no further.

const SCENE_SCRIPT = 1;  // any other kind computes a value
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

function guard(entry, program, argument) {
  const handler = program.h[entry];
  if (typeof handler !== 'function') return undefined;
  const outer = runningOwner;
  runningOwner = program.owner;
  let answer;
  try {
    answer = handler(argument);
  } catch (e) {
    reportError(entry, e);
  }
  runningOwner = outer;
  return answer;
}

// The script of a layer also serves the scene's listeners.
function dispatch(name, program, event) {
  guard(name, program, event);
  if (program.kind === SCENE_SCRIPT) runListeners(name, event);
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

// Runs a script's top level. The program is what the other entry points are given.
function make(factory, kind, layerName, animationIndex, effectReference, settingReference) {
  const layerKey = layerName === '' || n.hasNode(layerName) ? layerName : n.resolve(layerName);
  const thisLayer = layerName === '' ? undefined : layerFor(layerKey);
  const thisObject = animationIndex >= 0 ? animationLayerOf(layerKey, animationIndex) :
      effectReference !== ''             ? effectObjectOf(layerKey, effectReference) :
      settingReference !== ''            ? settingObjectOf(layerKey, settingReference) :
                                           thisLayer;
  const sp = {}, hooks = {}, owner = newOwner(layerName || 'scene'), outer = runningOwner;
  runningOwner = owner;

  let h;
  try {
    h = factory(
        thisLayer, thisObject, sceneOfScript(layerKey, hooks), () => propertiesBuilder(sp), sp, moduleNamespace,
        moduleNamed, hooks);
  } catch (e) {
    const plain = new Error(describe(e));
    plain.stack = stackOf(e);
    throw plain;
  } finally {
    runningOwner = outer;
  }

  let caps = 0;
  for (let bit = 0; bit < CAPABILITIES.length; ++bit) {
    if (typeof h[CAPABILITIES[bit]] === 'function') caps |= 1 << bit;
  }
  return {kind, layerName, layerKey, h, sp, caps, owner};
}

function noticeLanguage(program) { guard('applyGeneralSettings', program, {language: host.language}); }

function userNotices(program, hasScene) {
  noticeLanguage(program);
  if (hasScene) guard('applyUserProperties', program, {...host.properties});
}

function startScene(program) {
  guard('init', program);
  userNotices(program, true);
  runListeners('load');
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
  runningOwner = program.owner;
  let answer;
  try {
    answer = update(value);
  } catch (e) {
    reportError('update', e);
  }
  runningOwner = outer;
  return answer;
}

function tickScene(program) {
  evaluate(program);
  runListeners('update');
}

function cursorEvent(program, index, button) {
  const name = CURSOR_EVENTS[index];
  if (program.h[name] === undefined && (program.kind !== SCENE_SCRIPT || sceneListeners[name] === undefined)) return;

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

const entryPoints = {
  hostUpdate,
  setProps,
  make,
  evaluate,
  startScene,
  tickScene,
  cursorEvent,
  animationEvent: (program, name, frame) => guard('animationEvent', program, {name, frame}),
  animationListeners: (name, frame) => runListeners('animationEvent', {name, frame}),
  mediaJson,
  mediaThumbnail,
  resizeProgram: (program) => guard('resizeScreen', program, new Vec2(host.width, host.height)),
  resizeListeners: () => runListeners('resizeScreen', new Vec2(host.width, host.height)),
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
