/*
 * Defines the custom-colour-picker element, which holds one normalised colour and keeps its
 * trigger, panel, attribute and form value in step. Every change of colour goes through the value
 * setter, which normalises, mirrors to the attribute and redraws. What the user does in the panel
 * comes back through callbacks, is set the same way and then announced as an event. While open,
 * the panel stands in a layer shared by all pickers, and the static activePicker keeps it to one
 * open panel at a time.
 */
import { accessibleName, controlSheet, createSheet } from '../control/control';
import { markFocus, unmarkFocus } from '../control/focusMarks';
import { DialogPanel } from '../floating/dialogPanel';
import { placePanel, usableWidth, type Size } from '../floating/placement';
import { SharedLayer } from '../floating/sharedLayer';
import colourPickerStyles from './colour-picker.css?inline';
import { ColourPanel } from './colourPanel';
import { colourPickerTemplate } from './colourPickerTemplate';
import { defaultColour, normaliseColour, randomPastel } from './colours';

const panelGap = 10;
const panelMinWidth = 240;
const panelMinHeight = 80;
const panelMaxHeight = 280;

/**
 * One sheet serves both the pickers' own trees and the layer, since a panel needs its styles in
 * either place.
 */
const sheet = createSheet(colourPickerStyles);
const layer = new SharedLayer({ className: 'uiColourPickerLayer', attribute: 'data-shared-colour-picker-root', sheet });

/** The workspace's colour input: by code, by its three channels, or one of eight ready colours. */
export class CustomColourPicker extends HTMLElement {
  static readonly formAssociated = true;
  static readonly observedAttributes = ['value', 'name', 'aria-label'];
  /** The one picker whose panel is open. */
  static activePicker: CustomColourPicker | null = null;

  readonly #internals = this.attachInternals();
  readonly #trigger: HTMLButtonElement;
  readonly #code: HTMLElement;
  readonly #hidden: HTMLInputElement;
  /**
   * Held from the start, because a query of the shadow tree would miss the panel while it stands
   * in the layer.
   */
  readonly #panelElement: HTMLElement;
  readonly #fields: ColourPanel;
  readonly #panel: DialogPanel;
  #value = defaultColour;
  /** As the markup gave it; a reset of the form brings it back. */
  #initialValue: string | null = null;
  /**
   * True while the picker writes its own attribute, so that attributeChangedCallback doesn't take
   * that for a new value from the page.
   */
  #isMirroring = false;
  #connection = new AbortController();

  constructor() {
    super();
    const tree = this.attachShadow({ mode: 'open' });
    tree.adoptedStyleSheets = [controlSheet, sheet];
    tree.innerHTML = colourPickerTemplate.text;
    this.#trigger = tree.querySelector<HTMLButtonElement>('.colour-picker-trigger')!;
    this.#code = tree.querySelector<HTMLElement>('.colour-picker-value')!;
    this.#hidden = tree.querySelector<HTMLInputElement>('.colour-picker-hidden')!;
    this.#panelElement = tree.querySelector<HTMLElement>('.colour-picker-panel')!;
    this.#fields = new ColourPanel(this.#panelElement, {
      // Typing and sliding report 'input' and leave the panel open; a ready colour reports
      // 'change' alone and closes it.
      onInput: (colour) => this.#choose(colour, 'input'),
      onPick: (colour) => {
        this.#choose(colour, 'change');
        this.closePanel();
      },
      onDone: () => this.closePanel(),
    });
    this.#panel = new DialogPanel({
      control: this,
      trigger: this.#trigger,
      panel: this.#panelElement,
      anchors: [this, this.#trigger],
      layer,
      place: (anchor, viewport) => placeColours(this.#panelElement, anchor, viewport),
      dismiss: () => this.closePanel(),
    });
    // Draws the default without touching the attribute: an element made by createElement must not
    // gain attributes in its constructor. connectedCallback mirrors the value later.
    this.#show();
  }

  /** "#" and six lower-case digits. */
  get value(): string {
    return this.#value;
  }

  /** Takes three or six digits; anything else is white. */
  set value(value: unknown) {
    this.#value = normaliseColour(value);
    this.#mirrorValue();
    this.#show();
  }

  get disabled(): boolean {
    return this.hasAttribute('disabled');
  }

  set disabled(disabled: boolean) {
    // Just sets the attribute; the browser then calls formDisabledCallback, which does the work.
    this.toggleAttribute('disabled', Boolean(disabled));
  }

  /** Takes a soft colour that nobody chose, so that new things look different from each other. */
  randomise(): string {
    this.value = randomPastel();
    return this.#value;
  }

  isPanelOpen(): boolean {
    return this.#panel.isOpen;
  }

  openPanel(): void {
    // ':disabled' also covers a disabled fieldset around the picker, which the disabled getter
    // doesn't report.
    if (!this.isConnected || this.matches(':disabled')) return;
    if (!this.#panel.isOpen) {
      // The other picker must close before this one takes its place, as closePanel sets
      // activePicker to null.
      CustomColourPicker.activePicker?.closePanel();
      CustomColourPicker.activePicker = this;
      this.#panel.open();
    }
    this.#fields.focus();
  }

  closePanel(): void {
    if (!this.#panel.isOpen) return;
    // First, as what goes away can't keep the focus.
    if (this.#panelElement.matches(':focus-within')) this.focus({ preventScroll: true });
    CustomColourPicker.activePicker = null;
    this.#panel.close();
  }

  togglePanel(): void {
    if (this.#panel.isOpen) this.closePanel();
    else this.openPanel();
  }

  override focus(options?: FocusOptions): void {
    this.#trigger.focus(options);
  }

  connectedCallback(): void {
    // An aborted signal can't be used again: listeners added with it would be ignored. A picker
    // that is removed and put back therefore needs a new controller.
    this.#connection = new AbortController();
    const { signal } = this.#connection;
    this.#trigger.addEventListener('click', () => this.togglePanel(), { signal });
    // Of a label.
    this.addEventListener('click', (event) => event.composedPath()[0] === this && this.focus(), { signal });
    this.#fields.listen(signal);
    // Closes only when the focus went to another element. With no next element the panel stays
    // open here, and closing is left to dismiss.
    markFocus({ control: this, main: this.#trigger, panel: this.#panelElement, onLeave: (next) => next && this.closePanel() }, signal);
    this.#label();
    if (this.dataset.random === 'true') this.randomise();
    else this.#mirrorValue();
  }

  disconnectedCallback(): void {
    this.#connection.abort();
    // A closed picker must leave this alone, as it may belong to another one that is open.
    if (this.#panel.isOpen) CustomColourPicker.activePicker = null;
    this.#panel.reset();
    unmarkFocus(this);
  }

  attributeChangedCallback(name: string, before: string | null, value: string | null): void {
    if (before === value) return;
    // Writing it back lets the news of other attributes through, which must not be missed.
    if (name === 'value' && !this.#isMirroring) {
      // Keeps the raw text for a reset. With value="ABC" this holds 'ABC' while the attribute is
      // rewritten to '#aabbcc'. Without the mirroring check, every colour the user chose would
      // become the initial value.
      this.#initialValue = value;
      this.value = value;
    }
    if (name === 'name') this.#hidden.name = value ?? '';
    if (name === 'aria-label') this.#label();
  }

  /** Disabled by itself or by the group of fields around it. */
  formDisabledCallback(isDisabled: boolean): void {
    // The panel's fields are disabled one by one, because an open panel stands outside this
    // element.
    this.#trigger.disabled = isDisabled;
    this.#hidden.disabled = isDisabled;
    this.#fields.disabled = isDisabled;
    if (isDisabled) this.closePanel();
  }

  formResetCallback(): void {
    if (this.dataset.random === 'true') this.randomise();
    else this.value = this.#initialValue;
  }

  #choose(colour: string, event: 'input' | 'change'): void {
    // Set before the event goes out, so that listeners already read the new value.
    this.value = colour;
    this.dispatchEvent(new Event(event, { bubbles: true, composed: true }));
  }

  #label(): void {
    this.#trigger.ariaLabel = accessibleName(this, this.#internals, 'Select colour');
  }

  #show(): void {
    const code = this.#value.toUpperCase();
    this.#code.textContent = code;
    this.#trigger.setAttribute('aria-description', code);
    this.#trigger.style.setProperty('--picked-colour', this.#value);
    this.#hidden.value = this.#value;
    // This is what a form submits for the picker, as inputs inside a shadow tree don't belong to a
    // form outside it.
    this.#internals.setFormValue(this.#value);
    this.#fields.show(this.#value);
  }

  #mirrorValue(): void {
    // The callback for the attribute runs before setAttribute returns, so a flag around the call
    // is enough.
    this.#isMirroring = true;
    if (this.getAttribute('value') !== this.#value) this.setAttribute('value', this.#value);
    this.#isMirroring = false;
  }
}

function placeColours(panel: HTMLElement, anchor: DOMRect, viewport: Size): void {
  // At least 240 wide, or as wide as the anchor: 120 gives 240 and 300 gives 300, unless
  // usableWidth allows less.
  const width = Math.min(Math.max(panelMinWidth, anchor.width), usableWidth(viewport));
  // Has to come before offsetHeight is read: the width decides how the content wraps, and a height
  // limit from an earlier placing would falsify the measure.
  Object.assign(panel.style, { position: 'fixed', width: `${Math.round(width)}px`, maxHeight: 'none', zIndex: '10000' });
  const { left, top, height, opensUpward } = placePanel({
    anchor,
    viewport,
    size: { width, height: panel.offsetHeight },
    gap: panelGap,
    minHeight: panelMinHeight,
    maxHeight: panelMaxHeight,
    alignment: 'center',
  });
  Object.assign(panel.style, { inset: `${top}px auto auto ${left}px`, maxHeight: `${height}px` });
  panel.classList.toggle('position-above', opensUpward);
}

// Comes last, since defining the element upgrades those already in the document at once, and their
// constructor needs the sheet and the layer above.
customElements.define('custom-colour-picker', CustomColourPicker);

declare global {
  interface HTMLElementTagNameMap {
    'custom-colour-picker': CustomColourPicker;
  }
}
