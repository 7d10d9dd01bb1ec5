// Stands before a file of tests, which then runs as the script of a value. A test that is a generator waits for the
// next frame with `yield`. When all have run, the script throws its report, once, for whoever reads the log.

const tests = [];

function test(name, body) { tests.push({name, body}); }

// Numbers may be off by what floats lose; objects must be of the same class.
function alike(actual, expected, tolerance) {
  if (typeof actual === 'number' && typeof expected === 'number') {
    return Object.is(actual, expected) || Math.abs(actual - expected) <= tolerance * Math.max(1, Math.abs(expected));
  }
  if (actual === expected) return true;
  if (!(actual instanceof Object && expected instanceof Object) || actual.constructor !== expected.constructor)
    return false;
  const keys = Object.keys(expected);
  return keys.length === Object.keys(actual).length &&
      keys.every((key) => alike(actual[key], expected[key], tolerance));
}

function expect(actual, expected, what = '', tolerance = 1e-4) {
  if (alike(actual, expected, tolerance)) return;
  throw new Error(`${what} is ${JSON.stringify(actual)}, not ${JSON.stringify(expected)}`);
}

function expectThrows(work, message) {
  try {
    work();
  } catch (e) {
    return expect(String(e), message, 'the error');
  }
  throw new Error(`nothing was thrown in place of "${message}"`);
}

const run = (function*() {
  const failures = [];
  for (const {name, body} of tests) {
    try {
      yield* body() ?? [];
    } catch (e) {
      const lines = (e.stack?.match(/<script>:\d+/g) ?? []).map((place) => place.slice(9) - HARNESS_LINES);
      failures.push(`${name}, line ${lines.find((line) => line > 0)}: ${e.message}`);
    }
  }
  throw failures.length > 0 || tests.length === 0 ? 'tests failed: ' + failures.join(' | ') : 'tests passed';
})();

export function update() { run.next(); }
