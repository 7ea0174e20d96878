/*
 * Carries the user's interface switches over to the page in one pass, which has to be run again
 * after a switch changes. Elements name their switch in a data attribute, while the insights area
 * depends on three switches together.
 */
import { UiElement } from '../elements/element';
import { UserState, type InterfaceSwitch } from '../state/userState';

function applyInterfaceVisibility(): void {
  const switches = UserState.INTERFACE;
  for (const element of UiElement.getAll('[data-only_for_interface]')) {
    const name = element.dataset('only_for_interface') ?? '';
    // Elements with an unknown name keep their display.
    if (!Object.hasOwn(switches, name)) continue;
    element.boolToggle(Boolean(switches[name as InterfaceSwitch]), element.dataset('display') || 'block');
  }
  const hasInsights = Boolean(switches.BUDGETS || switches.SINKING_FUND || switches.LOANS);
  for (const insights of UiElement.getTag('insights-container')) insights.boolToggle(hasInsights);
  for (const area of UiElement.getClass('analysisWorkspace')) area.el?.classList.toggle('withoutInsights', !hasInsights);
}

/** Shows what the user's interface switches allow. */
export const InterfaceVisibility = { init: applyInterfaceVisibility, applyInterfaceVisibility };
