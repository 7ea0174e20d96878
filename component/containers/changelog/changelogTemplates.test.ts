import { expect, test } from 'vitest';
import { Maker } from '#core/maker';
import { releases } from '#server/guidance/releaseNotes/releases';
import { changelogTemplates } from './changelogTemplates';

const { link, richText } = changelogTemplates;
const draw = (...nodes: unknown[]) => richText(nodes, '⌘').text;

test('notes are drawn through the allow-list, texts as they stand', () => {
  expect(draw({ text: '{CONTROL_KEY} <b> {CONTROL_KEY}' })).toBe('⌘ &lt;b&gt; ⌘');
  const script = { tag: 'script', children: [{ text: 'gone' }] };
  expect(draw({ tag: 'p', children: [{ text: 'a' }, script, null, { tag: 'br', children: [{ text: 'b' }] }] })).toBe('<p>a<br /></p>');
});

test('whoever sends an endless document gets the beginning drawn', () => {
  expect(draw(...Array.from({ length: 15_001 }, () => ({ text: '.' })))).toHaveLength(15_000);
  const nested = (levels: number): unknown => (levels === 0 ? { text: 'deep' } : { tag: 'div', children: [nested(levels - 1)] });
  expect([draw(nested(16)).includes('deep'), draw(nested(17)).includes('deep')]).toEqual([true, false]);
});

test.each([
  ['/guides', `${Maker.websiteOrigin}/guides`],
  ['https://example.com/a?b=1', 'https://example.com/a?b=1'],
  [`mailto:${Maker.supportEmail}`, `mailto:${Maker.supportEmail}`],
  ['//example.com', ''],
  ['http://example.com', ''],
  ['javascript:alert(1)', ''],
  ['https://ada@example.com', ''],
  ['https://example.com/a b', ''],
  ['https:\\\\example.com', ''],
  [`https://example.com/${'a'.repeat(2048)}`, ''],
])('a link to %s leads to "%s"', (href, address) => {
  expect(link(href)).toBe(address);
  const anchor = { tag: 'a', href, children: [{ text: 'here' }] };
  expect(draw(anchor).includes('<a ')).toBe(address !== '');
});

test('the notes that come with this version are drawn whole', () => {
  const written = JSON.stringify(releases);
  const drawn = releases.map(({ details }) => richText(details, '{CONTROL_KEY}').text).join('');
  const page = new DOMParser().parseFromString(drawn, 'text/html');
  const count = (pattern: RegExp) => written.match(pattern)?.length ?? 0;
  expect(page.querySelectorAll('*').length - 3).toBe(count(/"tag":/g));
  expect(page.links).toHaveLength(count(/"href":/g));
});
