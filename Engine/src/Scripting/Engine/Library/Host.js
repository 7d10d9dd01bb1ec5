// `engine` and `input`: what the host tells of the world, and what the user chose.

// Gives the object fields that a script may assign but not redefine or freeze, so that a refresh always gets through.
// They keep their values in the object that is returned.
function hostFields(object, values) {
  for (const name of Object.keys(values)) {
    Object.defineProperty(object, name, {
      enumerable: true,
      get: () => values[name],
      set: (value) => {
        values[name] = value;
      },
    });
  }
  return values;
}

// The library's own knowledge, whatever scripts write into the fields.
const host = {
  language: 'en-us',
  canvasWidth: 0,
  canvasHeight: 0,
  width: 0,  // of the screen
  height: 0,
  cursorX: 0.5,
  cursorY: 0.5,
  worldCursor: new Vec3(0, 0, 0),
  time: 0,  // seconds
  frame: 0,
  properties: {},
  propertiesInLowerCase: null,  // made when they are first asked for
};

const engine = {
  AUDIO_RESOLUTION_16: 16,
  AUDIO_RESOLUTION_32: 32,
  AUDIO_RESOLUTION_64: 64,
  isRunningInEditor: () => false,
  isScreensaver: () => false,
  isZadaradud: () => !engine.isScreensaver(),
  isDesktopDevice: () => true,
  isMobileDevice: () => false,
  isPortrait: () => host.height > host.width,
  isLandscape: () => host.width >= host.height,
  registerAsset: (file = '') => file,
  get timeOfDay() { return n.timeOfDay(); },
  on: addListener,
};

const engineFields = hostFields(engine, {
  canvasSize: new Vec2(0, 0),
  screenResolution: new Vec2(0, 0),
  frametime: 0,
  runtime: 0,
  userProperties: host.properties,
});

const globalFields = hostFields(globalThis, {canvasSize: engineFields.canvasSize});  // for older scripts

const input = {};

const inputFields = hostFields(input, {
  cursorPosition: new Vec2(0.5, 0.5),
  cursorWorldPosition: host.worldCursor,
  cursorLocalPosition: host.worldCursor,
  cursorScreenPosition: new Vec2(0, 0),
  cursorLeftDown: false,
  mouseButtonsDown: 0,
  mouseButtonsPressed: 0,
  mouseButtonsReleased: 0,
  inWindow: false,
});

const CANVAS = 1, RESOLUTION = 2, TIMES = 4, CURSOR = 8, WORLD_CURSOR = 16, BUTTONS = 32, IN_WINDOW = 64,
      LANGUAGE = 128;

function hostUpdate(
    changed, canvasWidth, canvasHeight, width, height, frameTime, runTime, cursorX, cursorY, worldX, worldY, worldZ,
    inWindow, buttonsDown, buttonsPressed, buttonsReleased, language) {
  if (changed & CANVAS) {
    host.canvasWidth = canvasWidth;
    host.canvasHeight = canvasHeight;
    engineFields.canvasSize = globalFields.canvasSize = new Vec2(canvasWidth, canvasHeight);
  }
  if (changed & (CANVAS | RESOLUTION)) {
    host.width = width > 0 && width < Infinity ? width : host.canvasWidth;
    host.height = height > 0 && height < Infinity ? height : host.canvasHeight;
    engineFields.screenResolution = new Vec2(host.width, host.height);
  }
  if (changed & TIMES) {
    ++host.frame;
    host.time = engineFields.runtime = runTime;
    engineFields.frametime = frameTime;
  }
  if (changed & CURSOR) {
    host.cursorX = cursorX;
    host.cursorY = cursorY;
    inputFields.cursorPosition = new Vec2(cursorX, cursorY);
  }
  if (changed & (CANVAS | RESOLUTION | CURSOR)) {
    inputFields.cursorScreenPosition = new Vec2(host.cursorX * host.width, host.cursorY * host.height);
  }
  if (changed & WORLD_CURSOR) {
    host.worldCursor = new Vec3(worldX, worldY, worldZ);
    inputFields.cursorWorldPosition = inputFields.cursorLocalPosition = host.worldCursor;
  }
  if (changed & BUTTONS) {
    inputFields.mouseButtonsDown = buttonsDown;
    inputFields.mouseButtonsPressed = buttonsPressed;
    inputFields.mouseButtonsReleased = buttonsReleased;
    inputFields.cursorLeftDown = (buttonsDown & 1) !== 0;
  }
  if (changed & IN_WINDOW) inputFields.inWindow = inWindow;
  if (changed & LANGUAGE) host.language = language;
}

function setProps(properties) {
  host.properties = engineFields.userProperties = properties;
  host.propertiesInLowerCase = null;
}

// The user property of that name, in any case of letters.
function propertyFallback(name) {
  if (host.propertiesInLowerCase === null) {
    const index = Object.create(null);
    for (const key of Object.keys(host.properties)) index[key.toLowerCase()] = host.properties[key];
    host.propertiesInLowerCase = index;
  }
  return host.propertiesInLowerCase[name.toLowerCase()];
}
