// What the objects have in common that stand for something in the scene.

const KEY = Symbol();             // under which each keeps its state
const lifetimes = new WeakMap();  // for each, a function that asks whether that something is still there

function standFor(object, state, exists) {
  lifetimes.set(object, exists);
  return Object.defineProperty(object, KEY, {value: state});
}

engine.isObjectValid = (object) => Boolean(lifetimes.get(object)?.());

// Not enumerable, as if they stood in the body of a class.
function addMembers(target, members) {
  for (const [name, member] of Object.entries(Object.getOwnPropertyDescriptors(members))) {
    Object.defineProperty(target, name, {...member, enumerable: false});
  }
  return target;
}

// What the map holds under the key, made first if it holds nothing.
function cached(map, key, make) {
  let value = map.get(key);
  if (value === undefined) map.set(key, value = make());
  return value;
}
