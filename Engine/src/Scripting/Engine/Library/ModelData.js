// Models out of a script's own vertices.

const modelTokens = new WeakMap();
const MADE_HERE = {};  // which no script has: what it constructs itself stands for no model

function updateModelData(model, configuration, replace) {
  if (!modelTokens.has(model)) throw new TypeError('Invalid ModelData receiver');
  n.modelDataUpdate(modelTokens.get(model), configuration, replace);
}

class IModelData {
  static POSITION = 'position';
  static NORMAL = 'normal';
  static TANGENT_SIGNED = 'tangentSigned';
  static UV = 'uv';
  static COLOR = 'color';

  constructor(token, origin) {
    if (origin !== MADE_HERE) return;
    modelTokens.set(this, token);
    Object.defineProperty(this, '__modelDataToken', {value: token});
    this.applyData = function(configuration) { updateModelData(this, configuration, false); };
    this.replaceData = function(configuration) { updateModelData(this, configuration, true); };
  }

  toConfigString() { return modelTokens.get(this); }
}

function createModelData(configuration) {
  const token = n.modelDataCreate(configuration);
  if (token === undefined) return undefined;
  try {
    return new IModelData(token, MADE_HERE);
  } catch (e) {
    n.modelDataDestroy(token);
    throw e;
  }
}
