import controlStyles from './control.css?inline';

/** For the controls' own trees alone: what their layers hold must not look like a control. */
export const controlSheet = new CSSStyleSheet();
controlSheet.replaceSync(controlStyles);
