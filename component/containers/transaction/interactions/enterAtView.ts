/** From a scrolled list, Tab leads to the first row in sight instead of back to the top. */
export function enterAtView(event: KeyboardEvent): void {
  const { currentTarget: list, target, shiftKey } = event;
  if (shiftKey || target !== list || !(list instanceof HTMLElement) || !list.parentElement) return;
  const { top } = list.parentElement.getBoundingClientRect();
  const stops = Array.from(list.querySelectorAll<HTMLElement>('[tabindex="0"], summary'));
  const first = stops.find((stop) => stop.checkVisibility() && stop.getBoundingClientRect().top >= top);
  if (!first) return;
  event.preventDefault();
  first.focus();
}
