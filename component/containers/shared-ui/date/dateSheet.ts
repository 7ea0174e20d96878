import dateStyles from './date.css?inline';

/** One sheet for every date control and for the layer that open calendars stand in. */
export const dateSheet = new CSSStyleSheet();
dateSheet.replaceSync(dateStyles);
