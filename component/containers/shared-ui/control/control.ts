import controlStyles from './control.css?inline';

/** Built once, and worn by the trees of all controls of a kind. */
export function createSheet(styles: string): CSSStyleSheet {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(styles);
  return sheet;
}

/** For the controls' own trees alone: the layers that open panels stand in must not look like a control. */
export const controlSheet = createSheet(controlStyles);

/** What a control is called for those who can't see its surroundings. */
export function accessibleName(control: HTMLElement, internals: ElementInternals, otherwise: string): string {
  return control.getAttribute('aria-label') || internals.labels[0]?.textContent?.trim() || otherwise;
}
