import type { Markup } from '../markup';
import { UiElement } from './element';

/** Writes into an element only what it doesn't hold already, for whatever is written is drawn anew. */
export function write(id: string, content: string | number | Markup): void {
  const element = document.getElementById(id);
  if (!element) return;
  if (typeof content === 'object') {
    if (element.innerHTML !== content.text) new UiElement(element).html(content);
  } else if (element.textContent !== String(content) || element.childElementCount > 0) {
    element.textContent = String(content);
  }
}
