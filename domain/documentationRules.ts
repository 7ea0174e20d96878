import { docsPlatforms, type DocsIndexEntry, type DocsManifest, type DocsPage, type DocsPlatform } from './documentation';
import { isRecord } from './json';

const most = { characters: 2_097_152, depth: 12, pages: 800, references: 100, snippets: 2000, title: 160 };
const idForm = /^[A-Za-z][A-Za-z0-9-]{0,79}$/;
const snippetIdForm = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-5][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/;
const hashForm = /^sha256:[0-9a-f]{64}$/;

function demand(holds: boolean, message: string): asserts holds {
  if (!holds) throw new Error(message);
}

const isRevision = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 1;
const isTitle = (value: unknown) => typeof value === 'string' && value.trim() !== '' && value.length <= most.title;
const hasRepeats = (list: readonly unknown[]) => new Set(list).size < list.length;

/** Answers the manifest as it came, or throws what is wrong with it: one bad page refuses all of them. */
export function validateManifest(manifest: unknown, platform: DocsPlatform): DocsManifest {
  const { metadata, sections, snippetIndex: index } = (isRecord(manifest) ? manifest : {}) as Partial<DocsManifest>;
  const isKnownForm = isRecord(metadata) && metadata.schemaVersion === 1 && isRevision(metadata.revision);
  demand(
    isKnownForm && Array.isArray(sections) && isRecord(index) && JSON.stringify(manifest).length <= most.characters,
    'This documentation format is not supported by this version of Lumeto.',
  );
  const references = checkPages(sections, index, platform);
  const isWhole = references.size <= most.snippets && references.size === Object.keys(index).length;
  demand(isWhole, 'Invalid documentation catalogue.');
  return manifest as DocsManifest;
}

/** Answers the snippets that the pages name. */
function checkPages(sections: unknown, index: Record<string, unknown>, platform: DocsPlatform): Set<string> {
  const ids = new Set<string>();
  const references = new Set<string>();

  const checkReferences = (list: unknown) => {
    const isList = Array.isArray(list) && list.length <= most.references && !hasRepeats(list);
    demand(isList, 'Invalid documentation content references.');
    for (const id of list) {
      demand(typeof id === 'string' && snippetIdForm.test(id) && isEntry(index[id]), 'Invalid documentation content version.');
      references.add(id);
    }
  };

  const walk = (pages: unknown, allowed: readonly DocsPlatform[], depth: number): void => {
    demand(Array.isArray(pages) && depth <= most.depth, 'Invalid documentation hierarchy.');
    for (const page of pages as Partial<DocsPage>[]) {
      const isPage = isRecord(page) && typeof page.id === 'string' && idForm.test(page.id) && !ids.has(page.id) && isTitle(page.title);
      demand(isPage, 'Invalid documentation page.');
      ids.add(page.id!);
      demand(ids.size <= most.pages, 'Documentation contains too many pages.');
      const platforms = page.platforms ?? (depth > 0 ? allowed : undefined);
      demand(arePlatforms(platforms, allowed) && platforms.includes(platform), 'Invalid documentation platforms.');
      if (page.topics === undefined) {
        demand(page.intro === undefined, 'Invalid documentation page content.');
        checkReferences(page.content);
      } else {
        const isBranch = Array.isArray(page.topics) && page.topics.length > 0 && page.content === undefined;
        demand(isBranch, 'Invalid documentation branch.');
        checkReferences(page.intro ?? []);
        walk(page.topics, platforms, depth + 1);
      }
    }
  };
  walk(sections, docsPlatforms, 0);
  return references;
}

function arePlatforms(value: unknown, allowed: readonly DocsPlatform[]): value is DocsPlatform[] {
  return Array.isArray(value) && !hasRepeats(value) && value.every((one) => allowed.includes(one));
}

function isEntry(value: unknown): value is DocsIndexEntry {
  return isRecord(value) && isRevision(value.revision) && typeof value.hash === 'string' && hashForm.test(value.hash);
}
