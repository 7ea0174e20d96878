import { UiElement } from '#core/elements/element';
import { html, type Markup } from '#core/markup';
import { showCardValue } from '../cards/cardValue';
import type { GaussianMetric } from './gaussianInsights';

const tones: readonly string[] = ['neutral', 'good', 'warn', 'danger'] satisfies GaussianMetric['tone'][];

const classesOf = ({ tone }: GaussianMetric) => `gaussianInsightMetric gaussianInsightMetric_${tones.includes(tone) ? tone : 'neutral'}`;

export const GaussianInsightTemplates = {
  metric: (metric: GaussianMetric): Markup => html`
    <div class="${classesOf(metric)}">
      <p class="gaussianInsightMetricLabel insightLabel">${metric.label}</p>
      <p class="gaussianInsightMetricValue insightValue">${metric.value}</p>
      <p class="gaussianInsightMetricMeta insightHint">${metric.meta}</p>
    </div>
  `,
};

/** Cards that are there already only take on what is new. */
export function syncGaussianInsightMetrics(metrics: readonly GaussianMetric[], { fromZero = false } = {}): void {
  const container = document.getElementById('gaussianInsightMetrics');
  if (!container) return;
  if (container.childElementCount !== metrics.length) {
    new UiElement(container).html(html`${metrics.map((metric) => GaussianInsightTemplates.metric({ ...metric, value: '' }))}`);
  }
  for (const [index, metric] of metrics.entries()) {
    const card = container.children[index];
    const [label, value, meta] = card.children as unknown as HTMLElement[];
    card.className = classesOf(metric);
    label.textContent = metric.label;
    meta.textContent = metric.meta;
    showCardValue(value, metric.value, { fromZero, staticClass: 'gaussianInsightMetricValueStatic' });
  }
}
