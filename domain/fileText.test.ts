import { expect, test } from 'vitest';
import { decodeFileText } from './fileText';

const bytes = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0));

test.each<[string, Uint8Array, string, string]>([
  ['UTF-8, with its mark or without', new TextEncoder().encode('\uFEFFCafé'), 'Germany', 'Café'],
  ['UTF-16', Uint8Array.of(0xff, 0xfe, 0x43, 0, 0xe9, 0), 'Germany', 'Cé'],
  ['Windows-1252', bytes('M\xfcller, 5 \x80'), 'Germany', 'Müller, 5 €'],
  ['what the region’s programs write', bytes('\xaf\xd3\xa3TY'), 'Poland', 'ŻÓŁTY'],
  ['what a Polish bank writes, wherever its customer lives', bytes('P\xb3atno\x9c\xe6, \xafABKA'), 'United Kingdom', 'Płatność, ŻABKA'],
  ['what a spreadsheet on a Mac writes', bytes('Caf\x8e, \xa35'), 'United Kingdom', 'Café, £5'],
  ['marks where it would be misread, as from DOS', bytes('M\x81ller'), 'Germany', 'M\uFFFDller'],
  ['marks where it is in another script', bytes('\xce\xef\xeb\xe0\xf2\xe0'), 'United Kingdom', '\uFFFD'.repeat(6)],
  [
    'UTF-8 although a name breaks off within a letter',
    new TextEncoder().encode('Müller, Zoë, Caf\xe9').slice(0, -1),
    'Germany',
    'Müller, Zoë, Caf\uFFFD',
  ],
])('a file is read as %s', (_name, content, region, text) => {
  expect(decodeFileText(content, region)).toBe(text);
});
