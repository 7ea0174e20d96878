/*
 * Keeps one hidden tooltip element for each target that declares a title, and makes at most one of
 * them visible. A mutation observer creates, refills and clears these elements as the page
 * changes, while pointer, focus and click listeners choose the active target. While one shows, a
 * loop over animation frames places it anew and hides it once its target is gone. The observer,
 * the layer and the active target belong to the module, so all instances share them.
 */
import { UserState } from '#core/state/userState';
import tooltipStyles from './tooltip.css?inline';
import {
  declareTooltip,
  fillTooltip,
  ignoresPreference,
  preferredSide,
  TARGET_SELECTOR,
  titleOf,
  TOOLTIP_ATTRIBUTES,
  type TooltipOptions,
} from './tooltipContent';
import { positionTooltip } from './tooltipPlacement';

const LAYER = 'data-shared-tooltip-root';
const ANCHOR = 'uiTooltipAnchor';
/**
 * Kept on the target itself and absent from the observed attributes, so setting it doesn't cause
 * another sync.
 */
const SUPPRESSED = 'data-tooltip-suppressed';
/**
 * Keys with which a user moves the focus on purpose. Focus that arrives after another key, such as
 * Escape, shows nothing.
 */
const focusKeys = ['Tab', 'ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', 'Home', 'End'];

let observer: MutationObserver | null = null;
let layer: HTMLElement | null = null;
let count = 0;
let activeTarget: HTMLElement | null = null;
let frame = 0;
/**
 * Weak, so that the map alone doesn't keep a removed target in memory.
 */
const tooltipByTarget = new WeakMap<Element, HTMLElement>();

const isElement = (node: unknown): node is HTMLElement => node instanceof Element;
const isSuppressed = (target: Element) => target.getAttribute(SUPPRESSED) === 'true';
/**
 * Only an explicit false turns tooltips off; a preference that is null or not set counts as on.
 */
const canShowForUserPreference = (target: Element) => ignoresPreference(target) || UserState.INTERFACE.TOOLTIPS !== false;

/**
 * The workspace's tooltips. Markup declares them with `data-tooltip-…`; the
 * service finds the declarations wherever they appear, and shows one at a time.
 */
export class Tooltip {
  static readonly containerId = 'Tooltip';

  /**
   * Sets up the style sheet, the listeners and the observer once, and only when called for the
   * whole document with a body present. Any further call just takes up the targets within its
   * root.
   */
  onInit(root: Document | HTMLElement = document): MutationObserver | null {
    if (!observer && root === document && document.body) {
      const sheet = new CSSStyleSheet();
      sheet.replaceSync(tooltipStyles);
      document.adoptedStyleSheets.push(sheet);
      listen(this);
      observer = new MutationObserver((records) => this.#follow(records));
      observer.observe(document.body, { subtree: true, childList: true, attributeFilter: TOOLTIP_ATTRIBUTES });
    }
    // The observer reports changes only, so what stands in the page already has to be taken up
    // here.
    this.hydrate(root);
    return observer;
  }

  setTooltip(element: HTMLElement, options: TooltipOptions = {}): void {
    if (!isElement(element)) return;
    declareTooltip(element, options);
    this.sync(element);
  }

  removeTooltip(element: HTMLElement): void {
    if (!isElement(element)) return;
    // Without these attributes there is no title, and the sync that follows clears the tooltip.
    for (const attribute of TOOLTIP_ATTRIBUTES) element.removeAttribute(attribute);
    this.sync(element);
  }

  /** Brings the tooltip of an element in line with what the element declares. */
  sync(target: HTMLElement): void {
    if (!isElement(target)) return;
    if (!titleOf(target) || !canShowForUserPreference(target)) {
      this.clear(target);
      return;
    }
    // An existing element is used again, so its id and the target's `aria-describedby` stay valid.
    const tooltip = tooltipByTarget.get(target) ?? createTooltip();
    tooltipByTarget.set(target, tooltip);
    fillTooltip(tooltip, target);
    target.classList.add(ANCHOR);
    describe(target, (ids) => ids.add(tooltip.id));
    // The visible tooltip may have changed its size and is placed anew at once; a hidden one only
    // notes the side it prefers.
    if (target === activeTarget) this.show(target);
    else tooltip.dataset.position = preferredSide(target);
  }

  /**
   * Does nothing for a suppressed target. One that has lost its title or may not show under the
   * user's preference is cleared instead.
   */
  show(target: HTMLElement): void {
    if (!isElement(target) || isSuppressed(target)) return;
    if (!titleOf(target) || !canShowForUserPreference(target)) {
      this.clear(target);
      return;
    }
    // The target isn't active yet, so this sync can't call back into `show`.
    if (!tooltipByTarget.has(target)) this.sync(target);
    if (activeTarget !== target) this.hide();
    activeTarget = target;
    tooltipByTarget.get(target)!.dataset.visible = 'true';
    this.#track();
  }

  /**
   * Takes away the visible mark but keeps the element and its link. Hiding a target that isn't the
   * active one leaves the active one and its frame loop alone.
   */
  hide(target: HTMLElement | null = activeTarget): void {
    if (!target) return;
    delete tooltipByTarget.get(target)?.dataset.visible;
    if (target !== activeTarget) return;
    activeTarget = null;
    cancelAnimationFrame(frame);
  }

  /** After a click the tooltip would be in the way until the pointer or the focus has left. */
  suppress(target: HTMLElement): void {
    target.setAttribute(SUPPRESSED, 'true');
    this.hide(target);
  }

  release(target: HTMLElement): void {
    target.removeAttribute(SUPPRESSED);
  }

  hydrate(node: Node): void {
    for (const target of targetsIn(node)) this.sync(target);
  }

  prune(node: Node): void {
    for (const target of targetsIn(node)) this.clear(target);
  }

  /**
   * Hides first, because `hide` needs the map entry to find the tooltip and stops the frame loop.
   * After that the target loses only what the service had added to it.
   */
  clear(target: HTMLElement): void {
    this.hide(target);
    const tooltip = tooltipByTarget.get(target);
    if (tooltip) describe(target, (ids) => ids.delete(tooltip.id));
    tooltipByTarget.delete(target);
    tooltip?.remove();
    this.release(target);
    target.classList.remove(ANCHOR);
  }

  #follow(records: MutationRecord[]): void {
    for (const { type, target, addedNodes, removedNodes } of records) {
      // Filling a tooltip changes the layer, and those records declare nothing.
      if (layer?.contains(target) || !target.isConnected) continue;
      if (type === 'attributes') this.sync(target as HTMLElement);
      // A node that was only moved has been added again, and stays.
      for (const node of removedNodes) if (!node.isConnected) this.prune(node);
      // A node that was added and removed again before the records arrived is skipped.
      for (const node of addedNodes) if (node.isConnected) this.hydrate(node);
    }
  }

  /** The target may move, change or go at any moment while its tooltip shows. */
  #track(): void {
    // Drops a frame that is still waiting, so a call from `show` doesn't start a second loop
    // beside the first.
    cancelAnimationFrame(frame);
    const target = activeTarget;
    const tooltip = target && tooltipByTarget.get(target);
    if (!target || !tooltip) return;
    const box = target.getBoundingClientRect();
    const isGone = !target.isConnected || (box.width === 0 && box.height === 0);
    // Checked on every frame, so a preference turned off meanwhile also takes effect while the
    // tooltip is visible.
    if (isGone || isSuppressed(target) || !titleOf(target) || !canShowForUserPreference(target)) {
      this.hide(target);
      return;
    }
    const size = { width: tooltip.offsetWidth, height: tooltip.offsetHeight };
    const { side, left, top, arrowAt } = positionTooltip(box, size, { width: innerWidth, height: innerHeight }, preferredSide(target));
    // The side really taken, which differs from the preferred one where there was no room.
    tooltip.dataset.position = side;
    tooltip.style.left = `${left}px`;
    tooltip.style.top = `${top}px`;
    // Despite its name, this carries the distance from the tooltip's top when it stands at the
    // left.
    tooltip.style.setProperty('--ui-tooltip-arrow-left', `${arrowAt}px`);
    frame = requestAnimationFrame(() => this.#track());
  }
}

function ensureRoot(): HTMLElement {
  if (layer?.isConnected) return layer;
  // Adopts a layer that is already in the page before making one; appending it then moves it to
  // the end of the body.
  layer = document.querySelector<HTMLElement>(`[${LAYER}="true"]`) ?? document.createElement('div');
  layer.className = 'uiTooltipLayer';
  layer.setAttribute(LAYER, 'true');
  document.body.append(layer);
  return layer;
}

function createTooltip(): HTMLElement {
  const tooltip = document.createElement('span');
  // The counter only goes up, so the id of a cleared tooltip isn't given out again.
  tooltip.id = `ui-tooltip-${++count}`;
  tooltip.className = 'uiTooltip';
  tooltip.role = 'tooltip';
  tooltip.dataset.tooltipGenerated = 'true';
  ensureRoot().append(tooltip);
  return tooltip;
}

/**
 * Changes only the ids it is asked to and keeps those of others: "note" becomes "note
 * ui-tooltip-1" and later "note" again. An empty list removes the attribute.
 */
function describe(target: Element, change: (ids: Set<string>) => void): void {
  const ids = new Set(target.getAttribute('aria-describedby')?.split(/\s+/).filter(Boolean));
  change(ids);
  if (ids.size > 0) target.setAttribute('aria-describedby', [...ids].join(' '));
  else target.removeAttribute('aria-describedby');
}

function targetsIn(node: Node): HTMLElement[] {
  if (!isElement(node) && node !== document) return [];
  const inside = [...(node as ParentNode).querySelectorAll<HTMLElement>(TARGET_SELECTOR)];
  // `querySelectorAll` leaves out the node itself, so that one is tested separately and comes
  // first.
  return isElement(node) && node.matches(TARGET_SELECTOR) ? [node, ...inside] : inside;
}

/** The target around the place of an event, and every further one around that. */
function targetsAround(event: Event): HTMLElement[] {
  const targets: HTMLElement[] = [];
  let element = isElement(event.target) ? event.target : null;
  while ((element = element?.closest<HTMLElement>(TARGET_SELECTOR) ?? null)) {
    targets.push(element);
    // `closest` also matches the element it starts from, so the search must go on from the parent
    // or it would never end.
    element = element.parentElement;
  }
  return targets;
}

/** A click leaves the focus behind, too, but nobody looks there any more. */
function hasKeyboardFocus(target: Element): boolean {
  return target.matches(':focus-visible') || target.querySelector(':focus-visible') !== null;
}

/**
 * Listens in the capture phase at the document or window, so a handler further in that stops an
 * event from bubbling doesn't hide it from the tooltips.
 */
function listen(tooltips: Tooltip): void {
  const showNearest = (event: Event) => {
    const [target] = targetsAround(event);
    // Moving between the children of the active target fires this again, and there is nothing new
    // to show then.
    if (target && target !== activeTarget) tooltips.show(target);
  };
  // Where the focus goes by itself, as when a panel closes, nobody asks what is there.
  let isMovingFocus = false;
  const followKey = ({ key }: KeyboardEvent) => {
    isMovingFocus = focusKeys.includes(key);
    // What comes later is no longer of this key.
    window.setTimeout(() => (isMovingFocus = false));
  };
  const showAtKeyboard = (event: FocusEvent) => {
    if (isMovingFocus && isElement(event.target) && event.target.matches(':focus-visible')) showNearest(event);
  };
  const leaveWithPointer = (event: MouseEvent) => {
    const next = event.relatedTarget as Node | null;
    for (const target of targetsAround(event)) {
      // Moving onto something inside the target isn't leaving it. When the pointer leaves the
      // window, `next` is null and every target around counts as left.
      if (target.contains(next)) continue;
      tooltips.release(target);
      if (!hasKeyboardFocus(target)) tooltips.hide(target);
    }
  };
  const leaveWithFocus = (event: FocusEvent) => {
    const targets = targetsAround(event);
    // Only then is it known where the focus went.
    queueMicrotask(() => {
      for (const target of targets) {
        // The tooltip stays while the focus is still inside, while the pointer rests on the
        // target, or when the whole window has lost the focus.
        if (!target.isConnected || target.contains(document.activeElement) || target.matches(':hover') || !document.hasFocus()) continue;
        tooltips.hide(target);
        tooltips.release(target);
      }
    });
  };
  document.addEventListener('mouseover', showNearest, { capture: true, passive: true });
  window.addEventListener('keydown', followKey, { capture: true });
  document.addEventListener('focusin', showAtKeyboard, { capture: true });
  document.addEventListener('mouseout', leaveWithPointer, { capture: true, passive: true });
  document.addEventListener('focusout', leaveWithFocus, { capture: true });
  // Suppresses every target around the click, so that an outer tooltip doesn't take the place of
  // the inner one.
  document.addEventListener('click', (event) => targetsAround(event).forEach((target) => tooltips.suppress(target)), { capture: true });
  window.addEventListener('blur', () => tooltips.hide());
}
