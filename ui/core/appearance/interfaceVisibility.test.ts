/*
 * Runs the switches against a small page and reads back the inline display of the insights
 * container and both buttons, in document order.
 */
import { expect, test } from 'vitest';
import { UserState } from '../state/userState';
import { InterfaceVisibility } from './interfaceVisibility';

test('the insights area goes with its last panel and comes back with the first', () => {
  document.body.innerHTML = `
    <div class="analysisWorkspace"><insights-container></insights-container></div>
    <button data-only_for_interface="LOANS" data-display="inline-block"></button>
    <button data-only_for_interface="toString"></button>`;
  const displays = () => Array.from(document.querySelectorAll<HTMLElement>('insights-container, button'), (el) => el.style.display);
  const area = document.querySelector('.analysisWorkspace')!;

  Object.assign(UserState.INTERFACE, { BUDGETS: false, SINKING_FUND: false, LOANS: false });
  InterfaceVisibility.init();
  // The last button stays untouched: toString is inherited by the switches object, not one of its
  // own switches.
  expect(displays()).toEqual(['none', 'none', '']);
  expect(area.classList.contains('withoutInsights')).toBe(true);

  // One of the three switches is enough to bring the area back.
  UserState.INTERFACE.LOANS = true;
  InterfaceVisibility.applyInterfaceVisibility();
  expect(displays()).toEqual(['block', 'inline-block', '']);
  expect(area.classList.contains('withoutInsights')).toBe(false);
});
