import colourPickerStyles from './colour-picker.css?inline';

/** One sheet for every colour picker and for the layer that open panels stand in. */
export const colourPickerSheet = new CSSStyleSheet();
colourPickerSheet.replaceSync(colourPickerStyles);
