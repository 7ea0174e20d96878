import { html, type Markup } from '#core/markup';

/** A logo, or the first letter where there is none. */
export function connectionIcon(logo: string, name: string): Markup {
  if (logo) return html`<img class="serviceConnectionIcon" src="${logo}" alt="">`;
  return html`<span class="serviceConnectionIcon serviceConnectionIconFallback" aria-hidden="true">${(name.charAt(0) || 'B').toUpperCase()}</span>`;
}
