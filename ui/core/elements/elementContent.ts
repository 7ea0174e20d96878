import type { Markup } from '../markup';
import { escapeCssString } from './datasetQuery';
import type { EventHandler, EventOf } from './listeners';
import { sanitiseFragment } from './sanitise';

/** CSS properties in either spelling, custom properties included. */
export type StyleRecord = Record<string, string | number | null | undefined>;

export type Text = string | number | boolean | null | undefined;
type NodeLike = Node | { readonly el: Node | null } | null;

const toText = (value: Text) => String(value ?? '');
const classNames = (names: string) => names.split(/\s+/).filter(Boolean);
const hyphenate = (property: string) => property.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
const toNode = (node: NodeLike) => (node instanceof Node ? node : (node?.el ?? null));

/** What a wrapper reads and writes of its element: attributes, content, classes, style and scrolling. */
export class ElementContent<E extends HTMLElement = HTMLElement> {
  readonly el: E | null;

  constructor(el: Element | null | undefined) {
    this.el = (el ?? null) as E | null;
    if (!el) console.trace('Element not found.');
  }

  unwrap(): E | null {
    return this.el;
  }

  contains(other: NodeLike): boolean {
    const node = toNode(other);
    return Boolean(node && this.el?.contains(node));
  }

  matches(selector: string): boolean {
    return Boolean(this.el?.matches(selector));
  }

  dataset(name: string): string | undefined;
  dataset(name: string, value: Text): this;
  dataset(name: string, ...value: [Text?]): string | undefined | this {
    if (value.length === 0) return this.el?.dataset[name];
    if (this.el) this.el.dataset[name] = toText(value[0]);
    return this;
  }

  attr(name: string): string | null | undefined;
  attr(name: string, value: Text): this;
  attr(name: string, ...value: [Text?]): string | null | undefined | this {
    if (value.length === 0) return this.el?.getAttribute(name);
    this.el?.setAttribute(name, toText(value[0]));
    return this;
  }

  removeAttr(name: string): this {
    this.el?.removeAttribute(name);
    return this;
  }

  placeholder(text: string): this {
    return this.attr('placeholder', text);
  }

  text(): string | undefined;
  text(text: Text): this;
  text(...value: [Text?]): string | undefined | this {
    if (value.length === 0) return this.el?.innerText;
    const text = toText(value[0]);
    if (this.el && text.includes('\n')) this.el.innerText = text;
    else if (this.el) this.el.textContent = text;
    return this;
  }

  html(markup: string | Markup): this {
    this.el?.replaceChildren(sanitiseFragment(String(markup ?? '')));
    return this;
  }

  appendHtml(markup: string | Markup): this {
    this.el?.append(sanitiseFragment(String(markup ?? '')));
    return this;
  }

  empty(): this {
    return this.html('');
  }

  appendChild(child: NodeLike): this {
    const node = toNode(child);
    if (node) this.el?.append(node);
    return this;
  }

  appendText(text?: Text): this {
    this.el?.append(toText(text));
    return this;
  }

  remove(): void {
    this.el?.remove();
  }

  focus(options?: FocusOptions): this {
    this.el?.focus(options);
    return this;
  }

  trigger(type: string): this {
    this.el?.dispatchEvent(new Event(type, { bubbles: true }));
    return this;
  }

  /** Adds up with every call; `UiElement.onEvent` replaces. */
  addEventListener<T extends string>(type: T, listener: EventHandler<EventOf<T>>, options?: AddEventListenerOptions): this {
    this.el?.addEventListener(type, listener as EventListener, options);
    return this;
  }

  scrollTop(): number | undefined;
  scrollTop(offset: number): this;
  scrollTop(offset?: number): number | undefined | this {
    if (offset === undefined) return this.el?.scrollTop;
    if (this.el) this.el.scrollTop = offset;
    return this;
  }

  scrollIntoView(options?: boolean | ScrollIntoViewOptions): this {
    this.el?.scrollIntoView(options);
    return this;
  }

  scrollTo(place: ScrollToOptions): this;
  scrollTo(x: number, y: number): this;
  scrollTo(place: number | ScrollToOptions, y = 0): this {
    if (typeof place === 'number') this.el?.scrollTo(place, y);
    else this.el?.scrollTo(place);
    return this;
  }

  getBoundingClientRect(): DOMRect | undefined {
    return this.el?.getBoundingClientRect();
  }

  getContext(kind?: '2d'): CanvasRenderingContext2D | null | undefined;
  getContext(kind: string): RenderingContext | null | undefined;
  getContext(kind = '2d'): RenderingContext | null | undefined {
    if (this.el instanceof HTMLCanvasElement) return this.el.getContext(kind);
    if (this.el) console.warn('getContext called on a non-canvas element');
    return undefined;
  }

  addClass(name: string, reset = false): this {
    if (reset) this.el?.removeAttribute('class');
    this.el?.classList.add(...classNames(name));
    return this;
  }

  removeClass(name: string): this {
    this.el?.classList.remove(...classNames(name));
    return this;
  }

  replaceClass(old: string, next?: string): this {
    if (next) this.el?.classList.replace(old, next);
    else this.addClass(old);
    return this;
  }

  /** Swaps two classes; an element with neither gets the first. */
  toggleClass(first: string, second = ''): this {
    return this.el?.classList.contains(first) ? this.removeClass(first).addClass(second) : this.removeClass(second).addClass(first);
  }

  style(properties: StyleRecord, reset = false): this {
    if (reset) this.el?.removeAttribute('style');
    for (const [property, value] of Object.entries(properties)) {
      this.el?.style.setProperty(property.startsWith('--') ? property : hyphenate(property), toText(value));
    }
    return this;
  }

  computedStyle(): CSSStyleDeclaration | undefined;
  computedStyle(property: string): string | undefined;
  computedStyle(property?: string): CSSStyleDeclaration | string | undefined {
    if (!this.el) return undefined;
    const style = getComputedStyle(this.el);
    if (property === undefined) return style;
    return style.getPropertyValue(property.startsWith('--') ? property : hyphenate(property));
  }

  setDivImage(address: string): this {
    return this.style({ backgroundImage: `url("${escapeCssString(address)}")` });
  }
}
