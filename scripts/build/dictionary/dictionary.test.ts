import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { Dictionary } from '../../../src/main/platform/spelling/dictionary.ts';
import { writeOut } from './hunspell.mjs';
import { writeDictionary } from './writeDictionary.mjs';

const folder = mkdtempSync(join(tmpdir(), 'lumeto-dictionary-'));
let dictionary: Dictionary;

beforeAll(() => {
  writeDictionary(resolve(import.meta.dirname, '../../..'), folder);
  dictionary = new Dictionary(readFileSync(join(folder, 'en-GB.txt')));
});
afterAll(() => rmSync(folder, { recursive: true }));

describe('The dictionary', () => {
  test('knows British words, names and what people write about their money', () => {
    const words = "colour cheque instalment don't don’t café CAFÉ Bank LONDON Tesco's HMRC Lidl's Friday's organise Realized";
    expect(words.split(' ').filter((word) => !dictionary.knows(word))).toEqual([]);
  });

  test.each([
    ['recieve', 'receive'],
    ['RECIEVE', 'RECEIVE'],
    ['Mortage', 'Mortgage'],
    ['color', 'colour'],
    ['analyze', 'analyse'],
    ['advertize', 'advertise'],
    ['dont', "don't"],
    ['infact', 'in fact'],
    ['friday', 'Friday'],
    ['tesko', 'Tesco'],
  ])('has "%s" put right first of all as "%s"', (typed, meant) => {
    expect(dictionary.knows(typed)).toBe(false);
    expect(dictionary.suggest(typed)[0]).toBe(meant);
  });

  test('offers few words, and none for what is no slip', () => {
    expect(dictionary.suggest('hte').length).toBeLessThanOrEqual(5);
    expect(dictionary.suggest('xqzvkjw')).toEqual([]);
  });

  test("takes up the user's own words", () => {
    for (const form of ['Zorbly', 'ZORBLY', "Zorbly's"]) dictionary.add(form);
    expect([dictionary.knows('Zorbly'), dictionary.knows("Zorbly's"), dictionary.knows('zorbly')]).toEqual([true, true, false]);
    expect(dictionary.suggest('Zorbli')).toEqual(['Zorbly']);
  });

  test('holds every word where the browser looks for it', () => {
    const file = readFileSync(join(folder, 'en-GB.bdic'));
    const lines = readFileSync(join(folder, 'en-GB.txt'), 'latin1').trim().split('\n');
    const words = lines.map((line) => line.slice(1));
    expect(words.length).toBeGreaterThan(80_000);
    expect(words.filter((word) => !isInTree(file, Buffer.from(word)))).toEqual([]);
    expect(['recieve', 'color', 'colou'].filter((word) => isInTree(file, Buffer.from(word)))).toEqual([]);
  });
});

test('affixes make all forms of a word', () => {
  const affixes = ['NOSUGGEST !', 'PFX U Y 1', 'PFX U 0 un .', 'SFX D Y 2', 'SFX D y ied [^aeiou]y', 'SFX D 0 ed [^y]'].join('\n');
  const words = [...writeOut(affixes, '3\ntie/U\nvary/UD!\n1st/D')];
  expect(words.filter(({ isCoarse }) => !isCoarse).map(({ word }) => word)).toEqual(['tie', 'untie']);
  expect(words.filter(({ isCoarse }) => isCoarse).map(({ word }) => word)).toEqual(['vary', 'varied', 'unvary', 'unvaried']);
});

/** Follows a word's bytes from node to node, as the browser does; zero stands for its end. */
function isInTree(file: Buffer, word: Buffer): boolean {
  let at = file.readUInt32LE(12);
  for (let depth = 0; ; depth += 1) {
    const kind = file[at]!;
    if (kind < 0x80) return word.subarray(depth).equals(kind & 0x40 ? file.subarray(at + 2, file.indexOf(0, at + 2)) : Buffer.alloc(0));
    const byte = word[depth] ?? 0;
    const next = kind >= 0xe0 ? followList(file, at, byte) : followTable(file, at, byte);
    if (!next) return false;
    if (byte === 0) return file[next]! < 0x80;
    at = next;
  }
}

function followList(file: Buffer, at: number, byte: number): number {
  const width = file[at]! & 0x10 ? 2 : 1;
  const count = file[at]! & 0x0f;
  const entries = Array.from({ length: count }, (_each, index) => at + 1 + index * (1 + width));
  const entry = entries.find((place) => file[place] === byte);
  return entry ? at + 1 + count * (1 + width) + file.readUIntLE(entry + 1, width) : 0;
}

function followTable(file: Buffer, at: number, byte: number): number {
  const [kind, first, count] = file.subarray(at, at + 3) as unknown as [number, number, number];
  const hasEnd = kind & 1;
  if (byte === 0) return hasEnd ? file.readUInt32LE(at + 3) : 0;
  const index = byte - first;
  return index >= 0 && index < count ? file.readUInt32LE(at + 3 + 4 * (index + hasEnd)) : 0;
}
