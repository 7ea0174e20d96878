/*
 * Feeds literal guide markup to the content helpers and the search index, and compares what comes
 * back with literal strings. The first table covers which tags, attributes, links and depths
 * survive. The later tests build their snippets with one helper, so they need a DOM but no server.
 */
import { expect, test } from 'vitest';
import { pageOf, plainText, sanitiseGuide, summaryOf } from './docsContent';
import type { DocsNode } from './documentationStore';
import { findGuides, indexGuides } from './searchIndex';

// A row holds raw markup and what must be left of it. In the last one, 30 nested elements shrink
// to 25, the deepest level that is rebuilt.
test.each([
  ['<p class="a" style="color:red" onclick="run()">Text</p>', '<p>Text</p>'],
  ['<p>a<img src="https://elsewhere.example/x.png"><script>run()</script><span>b</span></p>', '<p>a</p>'],
  ['<a href="javascript:run()">a</a> <a href="http://a.example">b</a> <a href="https://me@a.example">c</a> <a href="/d">d</a>', 'a b c d'],
  ['<a href="#docs/loans" target="_top">a</a><a href="#docs/1">b</a>', '<a href="#docs/loans">a</a>b'],
  ['<p>&lt;img src=x&gt;</p><!-- no -->', '<p>&lt;img src=x&gt;</p>'],
  ['<div>'.repeat(30), '<div>'.repeat(25) + '</div>'.repeat(25)],
])('%s becomes %s', (markup, safe) => expect(sanitiseGuide(markup).text).toBe(safe));

const snippet = (id: string, title: string, content: string) => ({
  ...{ id, revision: 1, hash: '', type: 'html' as const, content },
  metadata: { title, updatedAt: '' },
});

test('splits a guide into its intro and its sections', () => {
  expect(plainText('<p>A</p><p>B<br>C  d</p>')).toBe('A B C d');
  expect(summaryOf('<ul><li>x</li></ul><div><p>First <em>one</em></p></div><p>Second</p>')).toBe('First one');
  // Only the first part consists of nothing but paragraphs at the first position. B looks the same
  // but comes second, so it stays a section, and the heading D takes the place of the title C.
  const { intro, sections } = pageOf([snippet('a', 'A', '<p>1</p><p>2</p>'), snippet('b', 'B', '<p>3</p>'), snippet('c', 'C', '<h3>D</h3><p>4</p>')]);
  expect(intro?.text).toBe('<p>1</p><p>2</p>');
  expect(sections.map(({ title, body }) => `${title}: ${body.text}`)).toEqual(['B: <p>3</p>', 'D: <p>4</p>']);
});

test('finds guides by their beginnings, their texts, and with typing mistakes', () => {
  const texts = { loans: 'What you owe.', loanGraph: 'A drawing.', settingsWorkspace: 'Passwords and cards.' };
  const titles = { loans: 'Loans', loanGraph: 'Loan Graph', settingsWorkspace: 'Settings' };
  const ids = Object.keys(texts) as (keyof typeof texts)[];
  const nodes = new Map(ids.map((id) => [id, { id, title: titles[id], lineage: [] } as unknown as DocsNode]));
  const index = indexGuides({ nodes, content: (id) => [snippet(id, titles[id as 'loans'], `<p>${texts[id as 'loans']}</p>`)] });
  const find = (query: string) => findGuides(index, query).map(({ id }) => id);
  expect(find('loans')[0]).toBe('loans');
  expect(find('lo')).toEqual(['loans', 'loanGraph']);
  expect([find('password')[0], find('setings')[0]]).toEqual(['settingsWorkspace', 'settingsWorkspace']);
  // A word from the text is enough for a hit, while a blank query finds nothing rather than
  // everything.
  expect([find('ow'), find('xyzzy'), find(' ')]).toEqual([['loans'], [], []]);
});
