import { sanitiseFragment } from '#core/elements/sanitise';
import { html, type Markup } from '#core/markup';

/** Makes a row like a fresh one of the same make, touching only what differs. */
function updateInPlace(shown: Element, fresh: Element): void {
  for (const { name, value } of fresh.attributes) {
    // The tooltip layer marks its targets with a class of its own.
    if (name === 'class' && shown.hasAttribute('data-investment-key')) continue;
    if (shown.getAttribute(name) !== value) shown.setAttribute(name, value);
  }
  if (fresh.childElementCount > 0) [...fresh.children].forEach((child, index) => updateInPlace(shown.children[index], child));
  else if (shown.textContent !== fresh.textContent) shown.textContent = fresh.textContent;
}

/** Brings the shown rows in line with the new ones. Rows that stay keep their elements, and with them an open tooltip. */
export function reconcileHoldings(list: HTMLElement, rows: readonly Markup[]): void {
  const shownByKey = new Map([...list.children].map((row) => [row.getAttribute('data-investment-key'), row]));
  const retained = [...sanitiseFragment(html`${rows}`.text).children].map((fresh, position) => {
    const shown = shownByKey.get(fresh.getAttribute('data-investment-key'));
    if (shown) updateInPlace(shown, fresh);
    const row = shown ?? fresh;
    if (list.children[position] !== row) list.insertBefore(row, list.children[position] ?? null);
    return row;
  });
  for (const row of [...list.children].slice(retained.length)) row.remove();
}
