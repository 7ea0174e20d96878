import { isEditingField } from '#containers/shared-ui/shortcuts/shortcutTable';
import { isTourActive } from '#core/service/tourGate';

/** Whether somebody is busy with something that a dialog of its own accord would take away. */
export function isUserBusy(): boolean {
  const isCovered = [...document.querySelectorAll('.dialog-backdrop, #settingsContainer, #introContainer, #productTourContainer')].some(
    (element) =>
      element.checkVisibility({ visibilityProperty: true, opacityProperty: true }) && element.getAttribute('aria-hidden') !== 'true',
  );
  return isCovered || isTourActive() || isEditingField() || document.querySelector('loader-container') !== null;
}
