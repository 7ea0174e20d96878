import { UiElement } from '#core/elements/element';

const fadeMs = 100;

/** While a pop-up is open, the pages behind it take neither keys nor clicks. */
function setPanelInert(inert: boolean): void {
  const panel = document.querySelector<HTMLElement>('.onboardingPanel');
  if (panel) panel.inert = inert;
}

export function openPopup(id: string): void {
  setPanelInert(true);
  UiElement.getId(id).attr('aria-hidden', 'false').fadeIn(fadeMs, 'flex', 0, null, false);
}

export function closePopup(id: string): void {
  UiElement.getId(id).attr('aria-hidden', 'true').fadeOut(fadeMs, 0, false);
  setPanelInert(false);
}

export function isPopupOpen(id: string): boolean {
  return document.getElementById(id)?.ariaHidden === 'false';
}
