import { html } from '#core/markup';
import type { Example } from './example';

export const dateAndColour: Example = {
  id: 'date-and-colour',
  title: 'Date and colour',
  markup: () => html``,
};
