import { html } from '#core/markup';
import type { Example } from './example';

const months = ['January', 'February', 'March', 'April', 'May', 'June', 'July', 'August', 'September', 'October', 'November', 'December'];

export const selectAndTooltip: Example = {
  id: 'select-and-tooltip',
  title: 'Select and tooltip',
  markup: () => html`
    <div class="exampleRow">
      <custom-select aria-label="Month">
        ${months.map((month, index) => html`<option value="${index + 1}">${month}</option>`)}
      </custom-select>
      <custom-select aria-label="Months" multiple="true">
        ${months.map((month, index) => html`<option value="${index + 1}"${index < 2 ? ' selected' : ''}>${month}</option>`)}
      </custom-select>
      <button class="control" type="button" data-tooltip="A short word">One line</button>
      <button
        class="control"
        type="button"
        data-tooltip-title="Heatmap"
        data-tooltip-eyebrow="Graph View"
        data-tooltip-shortcut="mod+Shift+2"
        data-tooltip-description="Spending by day and month."
      >
        With everything
      </button>
    </div>
  `,
};
