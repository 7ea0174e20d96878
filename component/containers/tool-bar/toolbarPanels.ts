import { closeBehindTab } from '#containers/shared-ui/dialogKeyboard';
import type { CustomSelect } from '#containers/shared-ui/select/customSelect';
import { UiElement } from '#core/elements/element';
import { isEditingField } from '#core/elements/field';
import { bringIntoView } from '#core/motion/intoView';

const FADE_MS = 100;

const panels = {
  search: { control: 'toolbarSearchControl', toggle: 'toolbarSearchToggle', panel: 'toolbarSearchDropdown', field: 'searchSpending' },
  filter: {
    control: 'toolbarFilterControl',
    toggle: 'toolbarFilterToggle',
    panel: 'toolbarFilterDropdown',
    field: 'filterSpendingCategories',
  },
  presets: {
    control: 'toolbarPresetControl',
    toggle: 'toolbarPresetToggle',
    panel: 'toolbarPresetDropdown',
    field: 'filterPresetName',
  },
};

type PanelName = keyof typeof panels;

/** What opens from the tool bar's toggles, one at a time. */
export class ToolbarPanels {
  #open: PanelName | null = null;
  /** Whoever looks something up while typing goes on typing. */
  #cameFrom: Element | null = null;

  /** `refresh` brings the choices and the toggles up to date whenever a panel opens or closes. */
  constructor(private readonly refresh: (open: PanelName | null) => void) {}

  attachListeners(): void {
    for (const name of Object.keys(panels) as PanelName[]) {
      UiElement.onEvent(panels[name].toggle, 'click', 'ToolBar:toggle', () => this.toggle(name));
    }
    UiElement.onEvent(document, 'click', 'ToolBar:clickOutside', (event) => this.#closeFromOutside(event));
    UiElement.onEvent(document, 'keydown', 'ToolBar:escape', (event) => this.#closeByKey(event), { key: 'Escape' });
    UiElement.onEvent(document, 'keydown', 'ToolBar:tab', (event) => this.#closeBehindTab(event), { key: 'Tab' });
  }

  toggle(name: PanelName, open = this.#open !== name): void {
    if (open === (this.#open === name)) return;
    this.close();
    if (open) this.#show(name);
  }

  close(): void {
    if (!this.#open) return;
    const { control, toggle, panel } = panels[this.#open];
    this.#open = null;
    const [element, button] = [document.getElementById(panel), document.getElementById(toggle)];
    if (!element || !button) return;
    releaseFocus(element, this.#cameFrom, button);
    element.inert = true;
    element.ariaHidden = 'true';
    button.ariaExpanded = 'false';
    button.classList.remove('is-active');
    UiElement.getId(control).dataset('open', false);
    new UiElement(element).fadeOut(FADE_MS, 0, false);
    this.refresh(this.#open);
  }

  #show(name: PanelName): void {
    const { control, toggle, panel, field } = panels[name];
    const [element, button] = [document.getElementById(panel), document.getElementById(toggle)];
    if (!element || !button) return;
    this.#open = name;
    this.#cameFrom = isEditingField() ? document.activeElement : null;
    element.inert = false;
    element.ariaHidden = 'false';
    button.ariaExpanded = 'true';
    button.classList.add('is-active');
    UiElement.getId(control).dataset('open', true);
    new UiElement(element).fadeIn(FADE_MS, 'grid', 0, null, false);
    element.scrollTop = 0;
    this.refresh(this.#open);
    if (name === 'search') bringIntoView('transaction-container');
    requestAnimationFrame(() => this.#open === name && enter(document.getElementById(field)));
  }

  /** What lies below stays open. */
  #closeByKey(event: KeyboardEvent): void {
    if (this.#open) event.preventDefault();
    this.close();
  }

  #closeBehindTab(event: KeyboardEvent): void {
    const panel = this.#open && document.getElementById(panels[this.#open].panel);
    if (panel) closeBehindTab(panel, event, () => this.close());
  }

  /** Open lists of selects stand outside the panels that they belong to. */
  #closeFromOutside(event: MouseEvent): void {
    if (!this.#open) return;
    const control = document.getElementById(panels[this.#open].control);
    const isInside = (node: EventTarget): boolean =>
      node === control || (node instanceof Element && node.classList.contains('select-dropdown'));
    if (!event.composedPath().some(isInside)) this.close();
  }
}

/** What is typed next replaces an earlier search. */
function enter(field: HTMLElement | null): void {
  field?.focus({ preventScroll: true });
  if (field instanceof HTMLInputElement) field.select();
}

/** What has the focus in a panel would lose it to nowhere. */
function releaseFocus(panel: HTMLElement, ...heirs: (Element | null)[]): void {
  for (const select of panel.querySelectorAll<CustomSelect>('custom-select')) select.closeDropdown();
  for (const heir of heirs) if (panel.matches(':focus-within') && heir instanceof HTMLElement) heir.focus({ preventScroll: true });
}
