// The effects of a layer, and the materials of their passes.

function materialConstantFloats(v) {
  if (typeof v === 'number' || typeof v === 'boolean') return [finiteOr(Number(v), 0)];
  if (typeof v === 'string') return parseNumbers(v);
  if (Array.isArray(v)) return v.map((element) => finiteOr(Number(element), 0));
  if (!isObject(v)) return [];
  const count = 'w' in v ? 4 : 'z' in v ? 3 : 'x' in v || 'y' in v ? 2 : 0;
  return [v.x, v.y, v.z, v.w].slice(0, count).map(num);
}

// Each name that it has no member of stands for a constant of the shader.
function newMaterialObject(reference, position) {
  const written = new Map();  // read back when the material has no such constant
  const material = {
    getConstant(name) {
      const floats = n.materialConstant(reference, position, String(name));
      if (floats === undefined) return written.get(String(name));
      const Vec = [Vec2, Vec3, Vec4][floats.length - 2];
      return Vec ? new Vec(...floats) : floats.length === 1 ? floats[0] : floats;
    },
    setConstant(name, value) {
      written.set(String(name), value);
      const floats = materialConstantFloats(value);
      if (floats.length > 0) n.setMaterialConstant(reference, position, String(name), floats);
    },
  };
  return new Proxy(material, {
    get: (target, name) => typeof name !== 'string' || name in target ? target[name] : material.getConstant(name),
    set(target, name, value) {
      if (typeof name === 'string') material.setConstant(name, value);
      return true;
    },
  });
}

function newEffectObject(reference) {
  const materials = new Map();
  let assignedName;
  return addMembers(standFor({}, {}, () => n.effectExists(reference)), {
    get name() { return assignedName ?? n.effectName(reference); },
    set name(name) { assignedName = String(name); },
    get visible() { return n.effectVisible(reference); },
    set visible(visible) { n.setEffectVisible(reference, !!visible); },

    getMaterialCount: () => n.effectMaterialCount(reference),
    getMaterial(x) {
      const position = typeof x === 'string' ? n.effectMaterialByName(reference, x) : Number(x);
      if (!isPosition(position, n.effectMaterialCount(reference))) return null;
      return cached(materials, position, () => newMaterialObject(reference, position));
    },
    setMaterialProperty(name, value) {
      const floats = materialConstantFloats(value);
      if (floats.length > 0) n.setMaterialProperty(reference, String(name), floats, typeof value === 'number');
    },
    executeMaterialFunction: (name) => n.executeMaterialFunction(reference, String(name)),
  });
}

const effectObjects = new Map();  // by the key of the layer, then by reference

function effectObjectOf(layer, reference) {
  return cached(cached(effectObjects, layer, () => new Map()), reference, () => newEffectObject(reference));
}
