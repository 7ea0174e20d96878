import { html } from '#core/markup';
import type { Example } from '../example';
import { cashFlow } from './cashFlow';
import { empty } from './empty';
import { forecast } from './forecast';
import { heatMap } from './heatMap';
import { loanPayments } from './loanPayments';
import { manyPoints } from './manyPoints';
import { manySeries } from './manySeries';

const all = [cashFlow, manySeries, heatMap, loanPayments, forecast, manyPoints, empty];

export const charts: Example = {
  id: 'charts',
  title: 'Charts',
  markup: () => html`<div class="exampleCharts">${all.map(({ markup }) => markup())}</div>`,
  start: async () => {
    await Promise.all(all.map(({ start }) => start()));
  },
};
