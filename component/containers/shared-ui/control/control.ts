import controlStyles from './control.css?inline';
import partStyles from './parts.css?inline';

function buildSheet(styles: string): CSSStyleSheet {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(styles);
  return sheet;
}

/** For the controls' own trees alone: the layers that open panels stand in must not look like a control. */
export const controlSheet = buildSheet(controlStyles);

/** For all controls of a kind, and for the layer that their open panels stand in. */
export const createSheet = (styles: string): CSSStyleSheet => buildSheet(partStyles + styles);

/** What a control is called for those who can't see its surroundings. */
export function accessibleName(control: HTMLElement, internals: ElementInternals, otherwise: string): string {
  return control.getAttribute('aria-label') || internals.labels[0]?.textContent?.trim() || otherwise;
}
