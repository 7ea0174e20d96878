import { mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { readKeys } from './realServices';

test('keys come from a variable, which nobody sees afterwards, or from a file beside the database', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const dataFolder = mkdtempSync(join(tmpdir(), 'lumeto-keys-'));
  onTestFinished(() => {
    log.mockRestore();
    rmSync(dataFolder, { recursive: true });
  });
  const read = (isStage = false) =>
    readKeys(
      { dataFolder, isStage },
      {
        variable: 'LUMETO_TEST_KEYS',
        chooseFile: (names) => names.find((name) => name.endsWith('.txt')),
        find: (text, fileName) => /^key\S*/.exec(text) && `${text} ${fileName}`.trim(),
      },
    );
  const none = { keys: null, trouble: '' };
  expect(read()).toEqual(none);
  expect(log).not.toHaveBeenCalled();
  writeFileSync(join(dataFolder, 'keys.txt'), '\uFEFFkey 2', 'utf16le');
  process.env.LUMETO_TEST_KEYS = 'key 1';
  expect(read().keys).toBe('key 1');
  expect(process.env.LUMETO_TEST_KEYS).toBeUndefined();
  expect(read()).toEqual({ keys: 'key 2 keys.txt', trouble: '' });
  expect(read(true), 'on stage').toEqual(none);
  writeFileSync(join(dataFolder, 'a first try.txt'), 'key 0');
  utimesSync(join(dataFolder, 'a first try.txt'), 1, 1);
  expect(read().keys).toBe('key 2 keys.txt');
  writeFileSync(join(dataFolder, 'keys.txt'), 'secret words');
  const { keys, trouble } = read();
  expect([keys, trouble]).toEqual([null, expect.stringContaining('no keys in “keys.txt”')]);
  expect(log.mock.calls).toEqual([[trouble]]);
  mkdirSync(join(dataFolder, 'can’t be read.txt'));
  expect(read().trouble).toContain('no keys in “can’t be read.txt”');
});
