// A script may ask the host to open what the user has bound to a property. One cursor event opens one at most.

let shortcutBudget = Infinity;

engine.openUserShortcut = (name) => {
  if (typeof name !== 'string') throw new TypeError('openUserShortcut needs the name of a user shortcut property');
  const value = n.shortcutValue(name);
  if (value === undefined) throw new ReferenceError(`Unknown user property '${name}'`);
  if (shortcutBudget < 1) return;
  shortcutBudget -= 1;
  n.requestShortcut(name, value);
};
