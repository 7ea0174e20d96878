import type { Markup } from '../markup';
import { changeContent } from './changeContent';
import { sanitiseFragment } from './sanitise';

/** What was written last, and the nodes that it became. */
const written = new WeakMap<Element, { text: string; nodes: Node[] }>();

/**
 * Writes into an element only what it doesn't hold already: the focus, what is open and what is half typed stay where the
 * rest changes. `html` draws anew.
 */
export function write(place: string | Element | null, content: string | number | Markup): void {
  const element = typeof place === 'string' ? document.getElementById(place) : place;
  if (!element) return;
  if (typeof content === 'object') writeMarkup(element, content.text);
  else if (element.textContent !== String(content) || element.childElementCount > 0) element.textContent = String(content);
}

function writeMarkup(element: Element, text: string): void {
  const last = written.get(element);
  const { childNodes } = element;
  if (last?.text === text && last.nodes.length === childNodes.length && last.nodes.every((node, place) => node === childNodes[place]))
    return;
  changeContent(element, sanitiseFragment(text));
  written.set(element, { text, nodes: [...childNodes] });
}
