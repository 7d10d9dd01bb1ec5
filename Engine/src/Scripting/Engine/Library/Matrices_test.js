// `cases` is what Tests/Fixtures/expect_vectors.py prints.

function revived(value) {
  if (typeof value === 'string') return globalThis[value];
  if (typeof value === 'number') return value;
  const [[name, numbers]] = Object.entries(value);
  if (name.startsWith('Vec')) return new globalThis[name](...numbers);
  if (name.startsWith('Mat')) return new globalThis[name](numbers);
  return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, revived(part)]));
}

test('random vectors and matrices', () => {
  expect(cases.length, 2000);
  for (const [name, receiver, parameters, result] of cases) {
    expect(revived(receiver)[name](...parameters.map(revived)), revived(result), name, 1e-8);
  }
});
