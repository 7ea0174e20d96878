import { documentationStore } from '#containers/docs/documentationStore';

const isKnown = (key: string | null | undefined): key is string => Boolean(key && documentationStore.get(key));

/** The guide of the area around an element: the key that `data-docs` names, or else an attribute "docs" or "docs-…". */
export function getDocsKey(target: Element | null): string | null {
  const areas = areasAround(target);
  const area = areas.find((element) => element.hasAttribute('data-docs'))?.getAttribute('data-docs');
  if (isKnown(area)) return area;
  for (const element of areas) {
    const named = element.getAttributeNames().filter((name) => name.startsWith('docs-'));
    const key = [element.getAttribute('docs'), ...named.map(keyOf)].find(isKnown);
    if (key) return key;
  }
  return null;
}

export function docsLabel(key: string): string {
  const guide = documentationStore.get(key);
  const name = guide?.header || guide?.previewLabel || 'Documentation';
  return `Open ${name.replace(/\s+documentation$/i, '')} Docs`;
}

/** "docs-bank-review" names the guide "bankReview". */
function keyOf(attribute: string): string {
  return attribute.slice('docs-'.length).replace(/-(.)/g, (_hyphen, letter: string) => letter.toUpperCase());
}

/** From the inside out, also out of a control's own tree. */
export function areasAround(element: Element | null | undefined): Element[] {
  if (!element) return [];
  const root = element.getRootNode();
  return [element, ...areasAround(element.parentElement ?? (root instanceof ShadowRoot ? root.host : null))];
}
