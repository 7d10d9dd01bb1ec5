// A frame lasts 62.5 ms.

test('a timeout comes once, when it is due', function*() {
  const calls = [];
  setTimeout(() => calls.push('late'), 100);
  engine.setTimeout(() => calls.push('negative'), -5);
  setInterval(() => calls.push('no period'), 'abc');
  clearTimeout(setTimeout(() => calls.push('cleared')));
  clearTimeout(() => calls.push('no timer'));
  setTimeout('not a function');
  yield;
  expect(calls, ['negative', 'no period']);
  yield;
  yield;
  expect(calls, ['negative', 'no period', 'late']);
});

test('an interval keeps its beat, and does not catch up', function*() {
  let slow = 0, fast = 0;
  const timers = [setInterval(() => ++slow, 100), setInterval(() => ++fast, 10)];
  for (let frame = 0; frame < 17; ++frame) yield;
  expect([slow, fast], [10, 17]);
  timers.forEach((cancel) => cancel());
  yield;
  expect([slow, fast], [10, 17]);
});

test('a timer sets and clears others', function*() {
  const calls = [];
  setTimeout(() => {
    clearTimeout(second);
    setTimeout(() => calls.push('new'));
  });
  const second = setTimeout(() => calls.push('second'));
  yield;
  expect(calls, []);
  yield;
  expect(calls, ['new']);
});

test('a delayed animation starts once', function*() {
  let plays = 0;
  const start = shared.delayedStartAni({play: () => ++plays}, 50);
  shared.delayedStartAni({play: () => plays += 10}, 50);
  start();
  start();
  expect(plays, 1);
  yield;
  expect(plays, 11);
});
