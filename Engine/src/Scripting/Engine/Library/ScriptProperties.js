// createScriptProperties(): a script declares its own properties and their defaults. What the scene file says of them
// stands there already, and wins.

function declareValue(properties, options) { properties[options.name] = options.value; }

function declareCombo(properties, options) {
  const first = Array.isArray(options.options) ? options.options[0] : undefined;
  properties[options.name] = options.value === undefined && isObject(first) ? first.value : options.value;
}

function declareColor(properties, options) {
  let color = colorOf(options.value);
  Object.defineProperty(properties, options.name, {
    enumerable: true,
    configurable: true,
    get: () => color,
    set: (v) => {
      color = colorOf(v);
    },
  });
}

// Every method whose name begins with "add" declares one.
function propertiesBuilder(properties) {
  const declared = new Set();
  const adds = (declare) => (options) => {
    if (!isObject(options) || options.name === undefined || declared.has(String(options.name))) return builder;
    const {name} = options, isWritten = Object.hasOwn(properties, name), written = properties[name];
    declared.add(String(name));
    declare(properties, options);
    if (isWritten) properties[name] = written;
    return builder;
  };
  const builder = new Proxy({addCombo: adds(declareCombo), addColor: adds(declareColor), finish: () => properties}, {
    get: (known, name) =>
        known[name] ?? (typeof name === 'string' && name.startsWith('add') ? adds(declareValue) : undefined),
  });
  return builder;
}
