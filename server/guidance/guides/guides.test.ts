import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { DocsPage } from '#domain/documentation';
import { guideOf, guideTags, safeAddress } from '#domain/guideMarkup';
import { openTestApp } from '#server/testing/testApp';
import { publish } from './publication';
import { guides } from './texts/guides';

const layouts = 'component/containers';

function pagesOf(pages: readonly DocsPage[]): DocsPage[] {
  return pages.flatMap((page) => [page, ...pagesOf(page.topics ?? [])]);
}

/** The keys of all areas: in markup, in templates, and in the list of the settings' tabs. */
function keysInLayouts(): string[] {
  const files = readdirSync(layouts, { recursive: true, encoding: 'utf8' }).filter((name) => /(?<!\.test)\.(?:html|ts)$/.test(name));
  const found = files.flatMap((name) => {
    const text = readFileSync(join(layouts, name), 'utf8');
    return Array.from(text.matchAll(/data-docs="([\w-]+)"|\bdocs: '([\w-]+)'|docsKey: '([\w-]+)'/g), ([, ...keys]) => keys.find(Boolean)!);
  });
  return [...new Set(found)];
}

test('every area has its guide, and pages accept all that the guides are made of', () => {
  const { manifest, snippets } = publish(guides, 1);
  const pages = pagesOf(manifest.sections);
  const known = new Set(pages.map(({ id }) => id));
  const keys = keysInLayouts();
  expect(keys.length).toBeGreaterThan(50);
  expect(keys.filter((key) => !known.has(key))).toEqual([]);

  const mistakes = Array.from(snippets.values()).flatMap(({ content, metadata }) => {
    const tags = Array.from(content.matchAll(/<\/?([^\s>/]+)/g), ([, tag]) => tag!);
    const links = Array.from(content.matchAll(/href="([^"]*)"/g), ([, address]) => address!);
    const isDead = (address: string) => !safeAddress(address) || (guideOf(address) !== null && !known.has(guideOf(address)!));
    return [...tags.filter((tag) => !guideTags.has(tag)), ...links.filter(isDead)].map((mistake) => `${metadata.title}: ${mistake}`);
  });
  expect(mistakes).toEqual([]);
  // Search and preview show the first paragraph alone.
  const first = pages.map(({ intro, content }) => snippets.get((intro ?? content)![0]!)!);
  expect(first.filter(({ content }) => !/^(?:<p>(?:(?!<p>).)+<\/p> ?)+$/.test(content)).map(({ metadata }) => metadata.title)).toEqual([]);
});

test('the server hands out the guides without a session, and nothing to whoever has them', async () => {
  const { server } = openTestApp();
  const manifest = await server.inject('/api/docs/manifest?platform=Client');
  const { etag } = manifest.headers;
  const again = await server.inject({ url: '/api/docs/manifest?platform=Client', headers: { 'if-none-match': String(etag) } });
  expect([manifest.statusCode, again.statusCode, again.body]).toEqual([200, 304, '']);
  const ids = Object.keys(manifest.json().manifest.snippetIndex).slice(0, 25);
  const ask = async (wanted: string[]) =>
    (await server.inject(`/api/docs/snippets?release=1&platform=Client&ids=${wanted.join('%2C')}`)).json();
  expect((await ask(ids)).snippets.map(({ id }: { id: string }) => id)).toEqual(ids);
  expect(await ask([...ids.slice(1), 'gone'])).toMatchObject({ success: false });
});
