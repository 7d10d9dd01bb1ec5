// The scene: its layers, its camera and its general settings.

const sceneTimelines = new Map();

// By position, or by name. For a name that no layer has there is an object too; engine.isObjectValid tells.
function getLayer(x) { return typeof x === 'number' ? layerOrNull(keyAt(x)) : layerFor(n.resolve(String(x))); }

const sceneObject = {
  getLayer,
  getObject: getLayer,
  getSprite: getLayer,
  getLayerCount: () => n.layerCount(),
  enumerateLayers: () => allKeys().map(layerFor),
  getLayerIndex: (x) => n.layerIndex(keyOf(x)),

  getLayerByID(id) {
    const number = typeof id === 'string' && id.trim() !== '' ? Number(id) : id;
    return Number.isFinite(number) ? layerOrNull(n.layerById(number)) : null;
  },

  sortLayer(x, index) {
    const position = Math.floor(Number(index));
    return n.sortLayer(keyOf(x), position > 0 ? position : 0);
  },

  getInitialLayerConfig(x) {
    n.requestConfig();
    const text = n.initialConfig(keyOf(x));
    return text === '' ? null : JSON.parse(text);
  },

  createLayer: (configuration) => createLayer(configuration, '', undefined),
  destroyLayer,
  createModelData,
  destroyModelData: (token) => n.modelDataDestroy(token),

  getAnimation: (name) => timelineOf(sceneTimelines, '', name),
  on: addListener,

  getCameraTransforms() {
    const v = n.cameraTransforms();
    if (v === undefined) return null;
    return {eye: toVec3(v), center: toVec3(v.slice(3)), up: toVec3(v.slice(6)), zoom: v[9]};
  },

  // Changes the parts that are given.
  setCameraTransforms(transforms) {
    if (!isObject(transforms)) return;
    const {eye, center, up, zoom} = transforms;
    const given = [eye, center, up, zoom].reduce((mask, part, i) => part === undefined ? mask : mask | 1 << i, 0);
    const numbers = [...vec3Parts(eye), ...vec3Parts(center), ...vec3Parts(up), zoom === undefined ? 1 : Number(zoom)];
    if (numbers.every(Number.isFinite)) n.setCameraTransforms(given, ...numbers);
  },
};

forEachMember(
    [
      [
        FLAG, `bloom clearenabled camerafade camerashake cameraparallax hdr fogdistance fogheight transparentsorting
          customsortorder windenabled`
      ],
      [
        NUMBER, `bloomstrength bloomthreshold fov nearz farz camerashakespeed camerashakeamplitude camerashakeroughness
            cameraparallaxamount cameraparallaxdelay cameraparallaxmouseinfluence perspectiveoverridefov zoom
            bloomhdrstrength bloomhdrthreshold bloomhdrscatter bloomhdrfeather bloomhdriterations
            fogdistancestart fogdistanceend fogdistancestartdensity fogdistanceenddensity
            fogheightstart fogheightend fogheightstartdensity fogheightenddensity windstrength gravitystrength`
      ],
      [
        TRIPLE, `clearcolor ambientcolor skylightcolor bloomtint fogdistancecolor fogheightcolor winddirection
            gravitydirection`
      ],
    ],
    (name, kind) => Object.defineProperty(sceneObject, name, {
      enumerable: true,
      configurable: true,
      get() {
        const values = n.sceneGeneral(name);
        return values === undefined ? undefined : kind.read(values);
      },
      set(v) {
        const values = kind.send(v);
        if (values.every(Number.isFinite)) n.setSceneGeneral(name, ...values);
      },
    }));

// What scripts hold. A name that the scene has no member of stands for a user property.
const sceneProxy = new Proxy(sceneObject, {
  get: (target, name) => typeof name !== 'string' || name in target ? target[name] : propertyFallback(name),
  set(target, name, value) {
    target[name] = value;
    return true;
  },
});
