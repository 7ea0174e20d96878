import { UiElement } from '#core/elements/element';

/** Over the whole analysis area; the workspace that was opened last lies on top. */
const layer = (): HTMLElement | null => document.getElementById('fiscalExpandedPortal');

function followContent(): void {
  const isEmpty = layer()?.childElementCount === 0;
  const area = document.querySelector<HTMLElement>('.analysisWorkspace');
  if (layer()) layer()!.ariaHidden = String(isEmpty);
  // What lies below can't be seen, and must not take the focus.
  if (area) area.inert = !isEmpty;
}

/** Puts a panel's expanded workspace over graphs and planning. */
export function mountExpanded(popup: HTMLElement): void {
  const portal = layer();
  if (!portal) return;
  for (const other of portal.children) (other as HTMLElement).style.zIndex = '1';
  if (popup.parentElement !== portal) portal.append(popup);
  popup.style.zIndex = '2';
  followContent();
}

/** Puts it back into its panel, before the given element. */
export function unmountExpanded(popup: HTMLElement, next: HTMLElement): void {
  popup.style.zIndex = '';
  if (popup.nextElementSibling !== next) next.before(popup);
  followContent();
}

/** Whoever left a workspace is where it was opened, also where the page scrolls. */
export function returnToPanel(opener: string): void {
  const button = document.getElementById(opener);
  button?.focus({ preventScroll: true });
  button?.closest('insights-container')?.scrollIntoView({ block: 'nearest' });
}

/** Escape leaves an open workspace, once nothing else wants the key; what is being typed stays. */
export function leaveAtEscape(popup: HTMLElement, leave: () => void): void {
  const follow = ({ defaultPrevented, target }: KeyboardEvent) => {
    const isInFront = popup.parentElement === layer() && (popup.style.zIndex === '2' || layer()?.childElementCount === 1);
    if (defaultPrevented || !isInFront || !(target instanceof Element)) return;
    const isHere = target === document.body || popup.contains(target) || target.closest('#toolBarContainer') !== null;
    const isTyping = target instanceof HTMLInputElement && target.type !== 'checkbox' && target.value !== '';
    if (isHere && !isTyping) leave();
  };
  UiElement.onEvent(window, 'keydown', `${popup.id}:escape`, follow, { key: 'Escape' });
}
