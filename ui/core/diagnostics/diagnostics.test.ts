import { expect, test } from 'vitest';
import { DiagnosticsStore, startDiagnostics } from './diagnosticsStore';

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
  expect(JSON.stringify(DiagnosticsStore.entries)).not.toContain('far');
});
