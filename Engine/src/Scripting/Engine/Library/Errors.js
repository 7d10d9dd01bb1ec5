// What scripts throw, on its way to the log.

// Both would run script code while the error is made that ends a late call.
delete Error.prepareStackTrace;
delete Error.stackTraceLimit;

function describe(e) {
  try {
    return String(isObject(e) && e.message !== undefined ? e.message : e);
  } catch {
    return 'unprintable error';
  }
}

function stackOf(e) {
  try {
    const stack = isObject(e) ? e.stack : undefined;
    return typeof stack === 'string' ? stack : '';
  } catch {
    return '';
  }
}

function reportError(entry, e) { n.error(entry, describe(e), stackOf(e)); }

// Calls each item in turn, whatever they throw, and reports the first error.
function callAll(entry, items, call) {
  const errors = [];
  for (let i = 0, count = items.length; i < count; ++i) {
    try {
      call(items[i]);
    } catch (e) {
      if (errors.length === 0) errors.push(e);
    }
  }
  if (errors.length > 0) reportError(entry, errors[0]);
}
