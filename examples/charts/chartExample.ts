import { html, type Markup } from '#core/markup';

interface ChartExample {
  id: string;
  title: string;
  /** What stands in the legend besides its entries. */
  actions?: Markup;
  wide?: boolean;
}

/** A chart's place: its title, its legend, and a canvas that fills the rest. */
export const chartFrame = ({ id, title, actions, wide }: ChartExample, note?: Markup): Markup => html`
  <figure class="exampleChart${wide ? ' exampleChartWide' : ''}">
    <figcaption>
      <h3>${title}</h3>
      <div id="${id}Legend" class="customLegend">${actions}</div>
    </figcaption>
    <div class="chart"><canvas id="${id}" role="img" aria-label="${title}"></canvas>${note}</div>
  </figure>
`;

/** Always the same figures, so that pictures of the page can be compared. */
export function repeatableRandom(seed = 1): () => number {
  let state = seed;
  return () => {
    state = (state * 16_807) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}
