import { html } from '#core/markup';

const weekdays = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday', 'Sunday'];

export const customDateTemplate = html`
  <div class="date-container">
    <div class="date-field">
      <input
        type="text"
        class="date-input"
        inputmode="numeric"
        autocomplete="off"
        spellcheck="false"
        maxlength="10"
        placeholder="dd/mm/yyyy"
        aria-haspopup="dialog"
      />
      <button type="button" class="date-trigger" aria-label="Open date picker" aria-haspopup="dialog"></button>
      <input type="hidden" class="date-hidden" />
    </div>
    <div class="date-panel" role="dialog" aria-label="Choose a date">
      <div class="date-header">
        <button type="button" class="date-prev" aria-label="Previous month"></button>
        <span class="date-title" id="month" aria-live="polite"></span>
        <button type="button" class="date-next" aria-label="Next month"></button>
      </div>
      <div class="date-weekdays" aria-hidden="true">
        ${weekdays.map((name) => html`<span id="${name}" aria-label="${name}">${name.slice(0, 3)}</span>`)}
      </div>
      <div class="date-grid" role="grid" aria-labelledby="month"></div>
    </div>
  </div>
`;

/** Six weeks whatever the month, so that the panel never changes its height. */
export const weeksTemplate = html`${Array.from(
  { length: 6 },
  () => html`
    <div class="date-week" role="row">
      ${weekdays.map((name) => html`<button type="button" class="date-day" role="gridcell" aria-describedby="${name}"></button>`)}
    </div>
  `,
)}`;
