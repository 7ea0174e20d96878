import { html } from '#core/markup';
import type { Example } from './example';

export const dateAndColour: Example = {
  id: 'date-and-colour',
  title: 'Date and colour',
  markup: () => html`
    <div class="exampleRow">
      <custom-date aria-label="Spent on"></custom-date>
      <custom-date aria-label="Five weeks" value="14/04/2026"></custom-date>
      <custom-date aria-label="Six weeks" value="30/08/2026"></custom-date>
      <custom-date aria-label="Within three weeks" min="2026-12-20" max="2027-01-10" value="28/12/2026"></custom-date>
      <custom-date aria-label="Before its range" min="2026-12-20" value="01/12/2026"></custom-date>
      <custom-date aria-label="Disabled date" value="01/02/2026" disabled></custom-date>
    </div>
    <div class="exampleRow">
      <custom-colour-picker aria-label="Fund colour" data-random="true"></custom-colour-picker>
      <custom-colour-picker aria-label="Ready colour" value="#0cab45"></custom-colour-picker>
      <custom-colour-picker aria-label="White"></custom-colour-picker>
      <custom-colour-picker aria-label="Disabled colour" value="#ffa8cd" disabled></custom-colour-picker>
    </div>
  `,
};
