// `localStorage`: values that outlive the scene, kept as JSON.

function storage(operation, location, key, text) {
  if (operation !== 'clear' && typeof key !== 'string') throw new TypeError('LocalStorageSet key not a string.');
  return n.storage(operation, location === 'global' ? 'global' : 'screen', key, text);
}

function deleteStored(key, location) { return storage('delete', location, key) === 1; }

const localStorage = {
  LOCATION_GLOBAL: 'global',
  LOCATION_SCREEN: 'screen',

  get(key, location) {
    const text = storage('get', location, key);
    return text === undefined ? undefined : JSON.parse(text);
  },

  set(key, value, location) {
    const text = typeof key === 'string' ? JSON.stringify(value) : undefined;
    if (text === undefined) {
      deleteStored(key, location);
    } else if (!storage('set', location, key, text)) {
      throw new Error('LocalStorageSet failed, possibly out of memory.');
    }
    return value;
  },

  delete: deleteStored,
  remove: deleteStored,

  clear(location) {
    if (location === undefined) storage('clear', 'global');
    storage('clear', location);
  },
};
