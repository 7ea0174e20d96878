import { EditedRow } from '#containers/transaction/editing/editedRow';
import { isEditingField } from '#core/elements/field';
import { pause } from '#core/motion/motion';
import { isTourActive } from '#core/service/tourGate';
import { isChanging } from '#core/state/fresh';
import { RESOURCE_NAMES } from '#domain/resources';

const lookMs = 1000;
/** A dialog counts from the moment it opens, while it can't be seen yet: otherwise another one would open over it. */
const openDialog = '.dialog-backdrop[aria-hidden="false"]';
const covers = '#settingsContainer, #productTourContainer';
/** Only forms have them. Choices and ticks also stand in the workspace all the time, where they are a view and no work. */
const typedFields = 'input:not([type=checkbox], [type=radio]), textarea, custom-date';

const isShown = (element: Element) =>
  element.checkVisibility({ visibilityProperty: true, opacityProperty: true }) && element.getAttribute('aria-hidden') !== 'true';

/**
 * Whether somebody is in the middle of something: a reload would take it away, and a dialog of its own accord would
 * come between. Every form that stands open counts, also while the focus is elsewhere.
 */
export function isUserBusy(): boolean {
  return (
    isEditingField() ||
    EditedRow.current !== null ||
    isTourActive() ||
    isChanging(RESOURCE_NAMES) ||
    document.querySelector(`loader-container, ${openDialog}`) !== null ||
    [...document.querySelectorAll(`${covers}, ${typedFields}`)].some(isShown)
  );
}

/** For what asks of its own accord. */
export async function untilUserIsFree(): Promise<void> {
  while (isUserBusy()) await pause(lookMs);
}
