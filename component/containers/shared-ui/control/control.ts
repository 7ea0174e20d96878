import '#core/elements/pressOnce';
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

/** The same for a control that no form knows of, and that a label can't belong to. */
export function nameFromSurroundings(control: HTMLElement, otherwise: string): string {
  const ids = control.getAttribute('aria-labelledby')?.split(/\s+/) ?? [];
  const named = ids.map((id) => document.getElementById(id)?.textContent?.trim()).join(' ');
  const label =
    control.closest('label, .field')?.querySelector('label, .field-label') ?? document.querySelector(`label[for="${control.id}"]`);
  return control.getAttribute('aria-label') || named || label?.textContent?.trim() || otherwise;
}
