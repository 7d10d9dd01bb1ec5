// Layers that scripts make: of a template, of model data, or of a text. A configuration reads like an object of a scene
// file.

// A setting may stand in an object, under "value", beside the user property that it follows, or with a condition the
// choice that switches it on.
function unwrapped(v) {
  if (!isObject(v) || isVecLike(v) || Array.isArray(v) || !('value' in v)) return v;
  const {name, condition} = isObject(v.user) ? v.user : {name: v.user};
  const chosen = host.properties[name];
  if (!isGiven(chosen)) return v.value;
  if (typeof condition !== 'string') return chosen;
  return typeof chosen === 'string' ? chosen === condition : Number(chosen) === parseFloat(condition);
}

function textLayerJson(options) {
  const configuration = {visible: true, text: String(unwrapped(options.text) ?? '')};
  forEachMember(
      [
        [String, 'font horizontalalign verticalalign anchor'],
        [(v) => finiteOr(Number(v), undefined), 'pointsize padding maxwidth maxrows alpha brightness'],
        [Boolean, 'limitwidth limitrows limituseellipsis perspective'],
        [(v) => vec3Parts(v).join(' '), 'color'],
        [(v) => vec2Parts(v).join(' '), 'size'],
      ],
      (name, convert) => {
        const value = unwrapped(options[name]);
        if (isGiven(value)) configuration[name] = convert(value);
      });
  // Half a surrogate pair would make the whole of it unreadable.
  return JSON.stringify(configuration, (name, value) => typeof value === 'string' ? value.toWellFormed() : value);
}

function madeLayer(key, failure) {
  if (key === '') throw new Error(failure);
  return layerFor(key);
}

function newTemplateLayer(template, creator, workshopId) {
  const layer =
      madeLayer(n.createFromTemplate(template, creator, workshopId ?? ''), 'Unable to create layer: ' + template);
  layer.template = template;
  return layer;
}

function newModelLayer(options, creator) {
  const {model, perspective, castshadow = true, solid = true, disablepropagation, reflected} = options;
  const token = typeof model.toConfigString === 'function' ? model.toConfigString() : model;
  const key = typeof token !== 'number' ?
      '' :
      n.modelDataLayer(token, creator, !!perspective, !!castshadow, !!solid, !!disablepropagation, reflected !== false);
  return madeLayer(key, 'Unable to create model layer');
}

function newLayer(options, creator, workshopId) {
  if (isGiven(options.model)) return newModelLayer(options, creator);
  if (isGiven(options.image)) return newTemplateLayer(String(options.image), creator, workshopId);
  if (options.text === undefined) throw new Error('Unable to create layer: ');
  return madeLayer(n.createText(textLayerJson(options), creator), 'Unable to create text layer');
}

function parentKeyOf(parent) {
  if (typeof parent === 'number') return n.layerById(parent);
  if (typeof parent === 'string' || parent?.[KEY]?.key !== undefined) return keyOf(parent);
  return typeof parent?.name === 'string' ? keyOf(parent.name) : '';
}

// The parent comes first, so that the layer is placed from there.
function applyOptions(layer, options) {
  const {key} = layer[KEY], parent = parentKeyOf(options.parent);
  if (parent !== key && n.hasNode(parent)) n.setParent(key, parent, -1, false);
  for (const name of ['name', 'size', 'parallaxDepth', 'origin', 'scale', 'color', 'alpha', 'visible', 'alignment']) {
    const value = unwrapped(options[name]);
    if (isGiven(value)) layer[name] = value;
  }
  const angles = unwrapped(options.angles);
  if (isGiven(angles)) n.setRotation(key, ...vec3Parts(angles));  // radians, as in a scene file
}

function createLayer(configuration, creator, workshopId) {
  const options = configuration instanceof IModelData ? {model: configuration} :
      typeof configuration === 'string'               ? {image: configuration} :
                                                        configuration;
  if (!isObject(options)) throw new Error('Unable to create layer: ' + String(configuration));
  const layer = newLayer(options, creator, workshopId);
  applyOptions(layer, options);
  layer.originalOrigin = layer.origin;
  return layer;
}

function destroyLayer(x) {
  const [destroyed, ...removedKeys] = n.destroyLayer(keyOf(x));
  for (const key of removedKeys) forgetLayer(key);
  return destroyed;
}
