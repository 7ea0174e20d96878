import customSelectStyles from './select.css?inline';

/** One sheet for every select and for the layer that open lists stand in. */
export const selectSheet = new CSSStyleSheet();
selectSheet.replaceSync(customSelectStyles);
