/*
 * Defines the attributes in which a tooltip is declared, and translates them both ways. Options
 * given in code are written as attributes, and the tooltip's texts are read back from them, so
 * markup and code end in the same form. Nothing is stored here: the target's attributes are the
 * only record.
 */
import { Platform } from '#core/constants';
import type { TooltipSide } from './tooltipPlacement';

/**
 * The names match those in `TooltipOptions`, because `declareTooltip` looks up each option by its
 * name here.
 */
const TEXT_ATTRIBUTES = {
  title: 'data-tooltip-title',
  eyebrow: 'data-tooltip-eyebrow',
  description: 'data-tooltip-description',
  variant: 'data-tooltip-variant',
  shortcut: 'data-tooltip-shortcut',
} as const;
const PLAIN_TITLE = 'data-tooltip';
const POSITION = 'data-tooltip-position';
/** Any of them, whatever its value, shows the tooltip to users who turned tooltips off. */
const IGNORE_ATTRIBUTES = ['data-tooltip-ignore-toggle', 'ignoretoggle'];

/**
 * Serves both as the observer's filter and as the list of what removing a tooltip takes away, so
 * an attribute left out would neither refresh nor disappear.
 */
export const TOOLTIP_ATTRIBUTES = [PLAIN_TITLE, ...Object.values(TEXT_ATTRIBUTES), POSITION, ...IGNORE_ATTRIBUTES];
/**
 * Matches an attribute even when it is blank, so callers still have to ask `titleOf` whether there
 * is anything to show.
 */
export const TARGET_SELECTOR = `[${PLAIN_TITLE}], [${TEXT_ATTRIBUTES.title}]`;

export interface TooltipOptions {
  title?: string;
  eyebrow?: string;
  description?: string;
  variant?: string;
  position?: TooltipSide;
  /** Keys joined by "+", with "mod" for the platform's own modifier. */
  shortcut?: string;
  ignoreToggle?: boolean;
}

/**
 * A missing attribute and a blank one both give an empty string.
 */
const read = (target: Element, attribute: string) => target.getAttribute(attribute)?.trim() ?? '';

export function titleOf(target: Element): string {
  return read(target, TEXT_ATTRIBUTES.title) || read(target, PLAIN_TITLE);
}

export function ignoresPreference(target: Element): boolean {
  return IGNORE_ATTRIBUTES.some((attribute) => target.hasAttribute(attribute));
}

export function preferredSide(target: Element): TooltipSide {
  const side = read(target, POSITION);
  // Any other value, also none, means the bottom.
  return side === 'top' || side === 'left' ? side : 'bottom';
}

/** Writes the options as the attributes that markup would declare them with. */
export function declareTooltip(target: Element, options: TooltipOptions): void {
  // An empty value removes the attribute, so new options replace an earlier declaration instead of
  // adding to it.
  const write = (attribute: string, value: string) => (value ? target.setAttribute(attribute, value) : target.removeAttribute(attribute));
  for (const [name, attribute] of Object.entries(TEXT_ATTRIBUTES))
    write(attribute, String(options[name as keyof typeof TEXT_ATTRIBUTES] ?? '').trim());
  // Otherwise a plain title from the markup would show through where the options give none.
  if (!options.title?.trim()) target.removeAttribute(PLAIN_TITLE);
  // The bottom is the default and needs no attribute.
  write(POSITION, options.position === 'bottom' ? '' : (options.position ?? ''));
  write('ignoretoggle', options.ignoreToggle === true ? 'true' : '');
}

const keyLabels: Record<string, string> = {
  mod: Platform.CONTROL_KEY,
  cmd: Platform.CONTROL_KEY,
  command: Platform.CONTROL_KEY,
  ctrl: Platform.CONTROL_KEY,
  control: Platform.CONTROL_KEY,
};

/**
 * Names of the modifier are found in any case, and other keys get a capital: "mod+shift+s" becomes
 * the platform's label followed by "Shift + S".
 */
export function formatShortcut(shortcut: string): string {
  return shortcut
    .split('+')
    .map((token) => token.trim())
    .filter(Boolean)
    .map((token) => keyLabels[token.toLowerCase()] ?? token.charAt(0).toUpperCase() + token.slice(1))
    .join(' + ');
}

/** Fills the tooltip with its target's texts. */
export function fillTooltip(tooltip: HTMLElement, target: Element): void {
  const [eyebrow, description, variant] = [TEXT_ATTRIBUTES.eyebrow, TEXT_ATTRIBUTES.description, TEXT_ATTRIBUTES.variant].map((name) =>
    read(target, name),
  );
  const shortcut = formatShortcut(read(target, TEXT_ATTRIBUTES.shortcut));
  const marks = { variant, hasDescription: description && 'true', hasShortcut: shortcut && 'true' };
  for (const [name, value] of Object.entries(marks)) {
    // The same element is filled again and again, so marks that no longer apply have to be
    // deleted.
    if (value) tooltip.dataset[name] = value;
    else delete tooltip.dataset[name];
  }
  const title = line('uiTooltipTitle', titleOf(target));
  tooltip.replaceChildren(
    ...(eyebrow ? [line('uiTooltipEyebrow', eyebrow)] : []),
    shortcut ? line('uiTooltipHeader', title, line('uiTooltipShortcut', shortcut)) : title,
    ...(description ? [line('uiTooltipDescription', description)] : []),
  );
}

/**
 * Strings are appended as text nodes, so markup in an attribute appears as plain characters.
 */
function line(className: string, ...content: (string | Node)[]): HTMLElement {
  const element = document.createElement('span');
  element.className = className;
  element.append(...content);
  return element;
}
