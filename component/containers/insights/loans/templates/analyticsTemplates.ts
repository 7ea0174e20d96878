import { html, type Markup, type MarkupValue } from '#core/markup';

export type StatTone = 'neutral' | 'positive' | 'negative' | 'warning';

/** One of the answers above the graph. */
export function graphStat(label: string, value: string, meta: string, tone: StatTone = 'neutral'): Markup {
  return html`<div class="loanGraphStat loanGraphStat--${tone}">
      <span class="caption">${label}</span><strong title="${value}">${value}</strong><span class="caption">${meta}</span>
    </div>`;
}

export function metric(title: string, value: MarkupValue): Markup {
  return html`<div class="metric is-stat"><span>${title}</span><span class="metricValue">${value}</span></div>`;
}

/** An alert whose words open below it. */
export function metricsDescription(title: string, body: Markup, key: string): Markup {
  return html`<div class="metric is-alert">
      <span>${title}</span>
      <button class="toggleDetails button-icon" type="button" data-metric="${key}" aria-controls="${key}" aria-expanded="false" aria-label="Toggle alert details"><i class="icon-down"></i></button>
      <div id="${key}" class="metricDropdown" hidden>${body}</div>
    </div>`;
}
