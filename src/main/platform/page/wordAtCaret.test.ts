/*
 * Marks a caret or a selection in sample texts and checks which word is found around it, if any.
 */
import { expect, test } from 'vitest';
import { wordAround } from './wordAtCaret.ts';

/** "|" is the caret, or both ends of a selection. */
function wordAt(marked: string): string | null {
  const [start, end] = [marked.indexOf('|'), marked.lastIndexOf('|')];
  const text = marked.replaceAll('|', '');
  // The first bar is gone from the text too, so the end moves back by one: "|mortage|" has bars at
  // 0 and 8, and the span is 0 to 7.
  const span = wordAround(text, { start, end: start === end ? end : end - 1 });
  return span && text.slice(span.start, span.end);
}

test.each([
  ['my mort|age.', 'mortage'],
  ['|mortage', 'mortage'],
  ['my |mortage| is', 'mortage'],
  ['a "caf|é’s" price', 'café’s'],
  ["the 'lo|cal' shop", 'local'],
  ['re-mort|age', 'mortage'],
  ['|my mortage|', null],
  ['at £45.|30', null],
  ['invoice ab|c123', null],
  ['me@exm|ple.com', null],
  ['www.exam|pel.com', null],
  ['end. | Then', null],
  ['При|вет', null],
])('the word in %j is %j', (marked, word) => expect(wordAt(marked)).toBe(word));
