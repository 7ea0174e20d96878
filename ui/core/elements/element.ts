import { FadeEngine } from '../motion/fadeEngine';
import { datasetSelector, type DatasetQuery } from './datasetQuery';
import { ElementContent, type StyleRecord, type Text } from './elementContent';
import type { SymbolRoom } from './inputSymbols';
import { InputTools, type InputBehaviour, type SelectOption } from './inputTools';
import { ListenerRegistry, type EventHandler, type EventOf, type EventOptions } from './listeners';

export type { DatasetQuery } from './datasetQuery';
export type { StyleRecord } from './elementContent';

/** An element's id, a wrapper or anything that takes listeners. */
type ListenerTarget = string | UiElement | EventTarget | null | undefined;

function listenerTarget(target: ListenerTarget): EventTarget | null | undefined {
  if (typeof target === 'string') return document.getElementById(target);
  return target instanceof UiElement ? target.el : target;
}

/**
 * Wraps one element, or nothing: then every operation does nothing, and reads
 * give undefined. Markup set through it is always sanitised.
 */
export class UiElement<E extends HTMLElement = HTMLElement> extends ElementContent<E> {
  timeouts?: Map<string | symbol, number>;

  static getId<E extends HTMLElement>(id: string): UiElement<E> {
    return new UiElement<E>(document.getElementById(id));
  }

  static hasId(id: string): boolean {
    return document.getElementById(id) !== null;
  }

  static getOne<E extends HTMLElement>(selector: string): UiElement<E> {
    return new UiElement<E>(document.querySelector(selector));
  }

  static getAll<E extends HTMLElement>(selector: string): UiElement<E>[] {
    return Array.from(document.querySelectorAll(selector), (el) => new UiElement<E>(el));
  }

  static getClass<E extends HTMLElement>(name: string): UiElement<E>[] {
    return Array.from(document.getElementsByClassName(name), (el) => new UiElement<E>(el));
  }

  static getTag<E extends HTMLElement>(name: string): UiElement<E>[] {
    return Array.from(document.getElementsByTagName(name), (el) => new UiElement<E>(el));
  }

  static getDatasetQuery<E extends HTMLElement>(query: DatasetQuery): UiElement<E> {
    const selector = datasetSelector(query);
    return new UiElement<E>(selector ? document.querySelector(selector) : null);
  }

  static hasDatasetQuery(query: DatasetQuery): boolean {
    const selector = datasetSelector(query);
    return selector !== '' && document.querySelector(selector) !== null;
  }

  static datasetQueryForEach(query: DatasetQuery, run: (element: UiElement) => void): void {
    const selector = datasetSelector(query);
    if (selector) UiElement.getAll(selector).forEach(run);
  }

  static classForEach(name: string, run: (element: UiElement) => void): void {
    UiElement.getClass(name).forEach(run);
  }

  static applyToClasses(name: string, style: StyleRecord): void {
    UiElement.classForEach(name, (element) => element.style(style));
  }

  static getValue(id: string): string | undefined;
  static getValue<T>(id: string, transform: (value: string | undefined) => T): T;
  static getValue<T>(id: string, transform?: (value: string | undefined) => T): T | string | undefined {
    const value = UiElement.getId(id).value();
    return transform ? transform(value) : value;
  }

  static getValueAsFloat(id: string): number {
    return UiElement.getId(id).valueAsFloat() ?? NaN;
  }

  static getValueAsInt(id: string): number {
    return UiElement.getId(id).valueAsInt() ?? NaN;
  }

  /** Whether anything matches, seen or not; `isVisible` of a wrapper tests what can be seen. */
  static isVisible(selector: string): boolean {
    return document.querySelector(selector) !== null;
  }

  static createElement<K extends keyof HTMLElementTagNameMap>(tag: K): UiElement<HTMLElementTagNameMap[K]>;
  static createElement<E extends HTMLElement>(tag: string): UiElement<E>;
  static createElement(tag: string): UiElement {
    return new UiElement(document.createElement(tag));
  }

  static getActiveElement(): UiElement {
    return new UiElement(document.activeElement);
  }

  static elementFromPoint(x: number, y: number): UiElement {
    return new UiElement(document.elementFromPoint(x, y));
  }

  static onEvent<T extends string>(
    target: ListenerTarget,
    type: T,
    name: string,
    handler: EventHandler<EventOf<T>>,
    options?: EventOptions,
  ): void {
    ListenerRegistry.onEvent(listenerTarget(target), type, name, handler, options);
  }

  static offEvent(target: ListenerTarget, type: string, name: string, key?: string): void {
    ListenerRegistry.offEvent(listenerTarget(target), type, name, key);
  }

  static onEventDo<T extends string>(
    target: ListenerTarget,
    type: T,
    name: string,
    handler: EventHandler<EventOf<T>>,
    options?: AddEventListenerOptions,
  ): void {
    ListenerRegistry.onEventDo(listenerTarget(target), type, name, handler, options);
  }

  static offEventDo(target: ListenerTarget, type: string, name: string): void {
    ListenerRegistry.offEventDo(listenerTarget(target), type, name);
  }

  /** Lets an ordinary wheel scroll an element sideways while it overflows. */
  static redirectScroll(id: string): void {
    const el = document.getElementById(id);
    const scrollSideways = (event: WheelEvent) => {
      // A sideways turn does so by itself.
      if (!el || el.scrollWidth <= el.clientWidth || Math.abs(event.deltaX) > Math.abs(event.deltaY)) return;
      event.preventDefault();
      el.scrollLeft += event.deltaY;
    };
    ListenerRegistry.upsertListener(el, 'wheel', 'redirectScroll', scrollSideways, { passive: false });
  }

  static warmFadeEngine(): Promise<void> {
    return FadeEngine.warmFadeEngine();
  }

  query<D extends HTMLElement>(selector: string): UiElement<D> {
    return new UiElement<D>(this.el?.querySelector(selector));
  }

  queryAll<D extends HTMLElement>(selector: string): UiElement<D>[] {
    return Array.from(this.el?.querySelectorAll(selector) ?? [], (el) => new UiElement<D>(el));
  }

  closest<A extends HTMLElement>(selector: string): UiElement<A> | undefined {
    const found = this.el?.closest(selector);
    return found ? new UiElement<A>(found) : undefined;
  }

  fadeIn(duration: number, display?: string, delay?: number, onStart?: ((element: this) => void) | null, slide?: boolean): this {
    return FadeEngine.fadeIn(this, duration, display, delay, onStart, slide);
  }

  fadeOut(duration: number, delay?: number, slide?: boolean): this {
    return FadeEngine.fadeOut(this, duration, delay, slide);
  }

  booleanFade(show: boolean, fadeInMs: number, fadeOutMs: number, fadeInDelay?: number, fadeOutDelay?: number, display?: string): this {
    return FadeEngine.booleanFade(this, show, fadeInMs, fadeOutMs, fadeInDelay, fadeOutDelay, display);
  }

  isVisible(): boolean {
    return FadeEngine.isVisible(this);
  }

  show(display?: string, delay?: number): this {
    return FadeEngine.show(this, display, delay);
  }

  hide(delay?: number): this {
    return FadeEngine.hide(this, delay);
  }

  toggle(display?: string): this {
    return FadeEngine.toggle(this, display);
  }

  boolToggle(flag: boolean, display?: string): this {
    return FadeEngine.boolToggle(this, flag, display);
  }

  animate(keyframes: Keyframe[] | PropertyIndexedKeyframes, options?: number | KeyframeAnimationOptions): this {
    return FadeEngine.animate(this, keyframes, options);
  }

  clearAnimations(): this {
    return FadeEngine.clearAnimations(this);
  }

  timeout(run: (element: this) => void, ms: number): this {
    return FadeEngine.timeout(this, run, ms);
  }

  /** Reads the field's value, or what a function makes of the element; sets any other value. */
  value(): string | undefined;
  value<T>(read: (el: E) => T): T | undefined;
  value(value: Text | readonly string[]): this;
  value<T>(...next: [(((el: E) => T) | Text | readonly string[])?]): string | undefined | T | this {
    if (next.length === 0) return InputTools.value(this);
    const [value] = next;
    if (typeof value === 'function') return this.el ? value(this.el) : undefined;
    return InputTools.setValue(this, value);
  }

  valueAsFloat(): number | undefined {
    return InputTools.valueAsFloat(this);
  }

  valueAsInt(): number | undefined {
    return InputTools.valueAsInt(this);
  }

  checked(): boolean | undefined;
  checked(flag: boolean): this;
  checked(flag?: boolean): boolean | undefined | this {
    return flag === undefined ? InputTools.checked(this) : InputTools.setChecked(this, flag);
  }

  emptyInput(): this {
    return InputTools.emptyInput(this);
  }

  inputToggleType(first: string, second: string): this {
    return InputTools.inputToggleType(this, first, second);
  }

  addOption(
    text: string,
    disabled?: boolean,
    value?: string | number,
    selected?: boolean,
    dataAttributes?: SelectOption['dataAttributes'],
  ): this {
    return this.addOptions([{ text, disabled, value, selected, dataAttributes }]);
  }

  addOptions(options: readonly SelectOption[]): this {
    return InputTools.addOptions(this, options);
  }

  attachSymbol(symbol: string, room?: SymbolRoom): this {
    return InputTools.attachSymbol(this, symbol, room);
  }

  attachRightAlignedSymbol(symbol: string, options?: { gap?: number }): this {
    return InputTools.attachRightAlignedSymbol(this, symbol, options);
  }

  invalidInput(duration?: number): this {
    return InputTools.invalidInput(this, duration);
  }

  setInputBehaviour(behaviour: InputBehaviour): this {
    return InputTools.setInputBehaviour(this, behaviour);
  }
}
