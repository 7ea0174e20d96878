import { expect, test } from 'vitest';
import { DiagnosticsStore, startDiagnostics } from './diagnosticsStore';
import { OwnWording } from './ownWording';

const source = `
  console.warn("The ledger could not be read.");
  throw new TypeError(\`\${name} has no page: \${status}\`);
  localStorage.setItem("insight.tab", \`cache.\${key}\`);`;
const own = new OwnWording(new Map([['session.js', source]]));

test('only what stands in the scripts leaves the page, with a gap where it names something', () => {
  expect(own.phrase('The ledger could not be read.')).toBe('The ledger could not be read.');
  expect(own.phrase('Siobhan has no page: 408.58')).toBe('… has no page: …');
  for (const foreign of ['Siobhan owes 408.58', 'a@example.org', 'The ledger', '']) expect(own.phrase(foreign), foreign).toBe('');
  expect(['TypeError', 'QuotaExceededError', 'Siobhan', 'SiobhanError'].map((name) => own.errorName(name))).toEqual([
    'TypeError',
    'QuotaExceededError',
    'Error',
    'Error',
  ]);
  const stack = 'TypeError: Siobhan\n  at pay (https://app/session.js:2:14)\n  at Siobhan (https://app/siobhan.js:1:1)';
  expect(own.places(stack)).toEqual(['session.js:2:14']);
  const keys = ['insight.tab', 'cache.{"search":"Tesco"}', 'siobhan.draft', 'Siobhan', 'cache.authToken'];
  expect(keys.map((key) => own.storageKey(key))).toEqual(['insight.tab', 'cache.…', '', '', '']);
});

test('whatever is printed, the console prints it and keeps the last messages only', () => {
  const { log, info, warn, error, debug } = console;
  const printed: unknown[] = [];
  console.log = (...values) => printed.push(values);
  startDiagnostics();
  const hostile = new Proxy({}, { get: () => expect.fail(), getPrototypeOf: () => expect.fail() });
  const circular: Record<string, unknown> = {};
  circular.self = circular;
  for (const value of [hostile, circular, 10n, Symbol('x'), null]) console.log(value);
  expect(printed).toHaveLength(5);
  for (let count = 0; count < 300; count++) console.log(`message ${count}`, new RangeError('far'));
  Object.assign(console, { log, info, warn, error, debug });
  expect(DiagnosticsStore.entries).toHaveLength(250);
  expect(DiagnosticsStore.entries.at(-1)).toMatchObject({ level: 'log', text: 'message 299', errors: [{ name: 'RangeError' }] });
});
