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

const COPIED_MEMBERS = [
  'size', 'parallaxDepth', 'origin', 'scale', 'color', 'alpha', 'visible', 'brightness', 'copybackground', 'castshadow',
  'solid', 'disablepropagation'
];

// Of a number, a vector or a text, as the scene format has them.
function pairText(v) { return typeof v === 'string' ? v : vec2Parts(v).join(' '); }
function tripleText(v) { return vec3Parts(v).join(' '); }

const FORMS = [
  [String, 'font horizontalalign verticalalign anchor'],
  [(v) => finiteOr(Number(v), undefined), 'pointsize maxwidth maxrows alpha brightness'],
  [Boolean, 'limitwidth limitrows limituseellipsis perspective visible'],
  [pairText, 'size padding spacing dropshadowoffset parallaxDepth'],
  [tripleText, 'origin scale angles color'],
];

// Settings become their values: the usual script stands on the layer that it copies, and would copy itself without end.
function plainly(v, isList) {
  if (typeof v === 'string') return v.toWellFormed();  // half a surrogate pair would make the whole unreadable
  if (!isObject(v)) return v;
  if (isVecLike(v)) return Object.values({...v}).join(' ');
  if (Array.isArray(v)) return v.map((element) => plainly(element));
  const value = isList ? v : unwrapped(v);
  if (value !== v) return plainly(value);
  // The names of a shader's constants are the author's own.
  return Object.fromEntries(
      Object.entries(v).map(([name, member]) => [name, plainly(member, name === 'constantshadervalues')]));
}

// What the builders are told of a layer. Its name and its place in the tree are given afterwards.
function description({name, parent, attachment, ...options}) {
  const object = plainly(options, true);
  forEachMember(FORMS, (name, convert) => {
    const value = unwrapped(options[name]);
    if (isGiven(value)) object[name] = convert(value);
  });
  return object;
}

// What a copy of the template cannot show.
function needsBuilders(options) {
  const {effects, animationlayers, instance} = options;
  return effects?.length > 0 || animationlayers?.length > 0 || isObject(instance) ||
      ['colorBlendMode', 'perspective', 'clampuvs', 'nointerpolation', 'ledsource'].some(
          (name) => Boolean(unwrapped(options[name])));
}

function madeLayer(key, failure) {
  if (key === '') throw new Error(failure);
  return layerFor(key);
}

function newPictureLayer(image, options, creator, workshopId) {
  const from = [image, creator, workshopId ?? ''], built = needsBuilders(options) || !n.templateCanBeCopied(...from);
  const layer = madeLayer(
      n.createFromTemplate(...from, built ? JSON.stringify(description(options)) : ''),
      'Unable to create layer: ' + image);
  layer.template = image;
  place(layer, options);
  if (!built) applyOptions(layer, options);
  return layer;
}

function newTextLayer(options, creator) {
  const object = {visible: true, ...description(options), text: String(unwrapped(options.text) ?? '').toWellFormed()};
  const layer = madeLayer(n.createText(JSON.stringify(object), creator), 'Unable to create text layer');
  place(layer, options);
  return layer;
}

function newModelLayer(options, creator) {
  const {model, perspective, castshadow = true, solid = true, disablepropagation, reflected} = options;
  const token = typeof model.toConfigString === 'function' ? model.toConfigString() : model;
  const key = typeof token !== 'number' ?
      '' :
      n.modelDataLayer(token, creator, !!perspective, !!castshadow, !!solid, !!disablepropagation, reflected !== false);
  const layer = madeLayer(key, 'Unable to create model layer');
  place(layer, options);
  applyOptions(layer, options);
  return layer;
}

function newLayer(options, creator, workshopId) {
  if (isGiven(options.model)) return newModelLayer(options, creator);
  if (isGiven(options.image)) return newPictureLayer(String(options.image), options, creator, workshopId);
  if (options.text === undefined) throw new Error('Unable to create layer: ');
  return newTextLayer(options, creator);
}

function parentKeyOf(parent) {
  if (typeof parent === 'number') return n.layerById(parent);
  if (typeof parent === 'string' || parent?.[KEY]?.key !== undefined) return keyOf(parent);
  return typeof parent?.name === 'string' ? keyOf(parent.name) : '';
}

// In the tree, and under its name.
function place(layer, options) {
  const {key} = layer[KEY], parent = parentKeyOf(options.parent);
  if (parent !== key && n.hasNode(parent)) {
    n.setParent(key, parent, attachmentOf(parent, unwrapped(options.attachment)), false);
  }
  for (const name of ['name', 'sortorder']) {
    const value = unwrapped(options[name]);
    if (isGiven(value)) layer[name] = value;
  }
}

function applyOptions(layer, options) {
  for (const name of COPIED_MEMBERS) {
    const value = unwrapped(options[name]);
    if (isGiven(value)) layer[name] = value;
  }
  const {key} = layer[KEY], angles = unwrapped(options.angles), alignment = unwrapped(options.alignment);
  if (isGiven(angles)) n.setRotation(key, ...vec3Parts(angles));  // radians, as in a scene file
  if (isGiven(alignment)) n.standOn(key, String(alignment));
}

function createLayer(configuration, creator, workshopId) {
  const options = configuration instanceof IModelData ? {model: configuration} :
      typeof configuration === 'string'               ? {image: configuration} :
                                                        configuration;
  if (!isObject(options)) throw new Error('Unable to create layer: ' + String(configuration));
  const layer = newLayer(options, creator, workshopId);
  layer.originalOrigin = layer.origin;
  return layer;
}

function destroyLayer(x) {
  const [destroyed, ...removedKeys] = n.destroyLayer(keyOf(x));
  for (const key of removedKeys) forgetLayer(key);
  return destroyed;
}
