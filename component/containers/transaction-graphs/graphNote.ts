import { UiElement } from '#core/elements/element';
import { html } from '#core/markup';

/** Takes a graph's place when there is none to show, with the way on; null gives the place back. */
export function showGraphNote(panelId: string, note: { text: string; retry: () => void } | null): void {
  const panel = document.getElementById(panelId);
  const place = panel?.querySelector<HTMLElement>(':scope > .graphNote');
  if (!panel || !place) return;
  panel.classList.toggle('isUnread', note !== null);
  if (!note) {
    place.replaceChildren();
    return;
  }
  new UiElement(place).html(html`<p>${note.text}</p><button class="control" type="button">Try again</button>`);
  place.querySelector('button')!.onclick = note.retry;
}

/** Says in a graph's own place why there is nothing to draw yet. */
export function showEmptyNote(id: string, isEmpty: boolean): void {
  const note = document.getElementById(id);
  if (note) note.hidden = !isEmpty;
}
