import type { Markup } from '../markup';
import { changeContent } from './changeContent';
import { sanitiseFragment } from './sanitise';

/**
 * Writes into an element only what it doesn't hold already: the focus, what is open and what is half typed stay where the
 * rest changes. `html` draws anew.
 */
export function write(place: string | Element | null, content: string | number | Markup): void {
  const element = typeof place === 'string' ? document.getElementById(place) : place;
  if (!element) return;
  if (typeof content === 'object') changeContent(element, sanitiseFragment(content.text));
  else if (element.textContent !== String(content) || element.childElementCount > 0) element.textContent = String(content);
}
