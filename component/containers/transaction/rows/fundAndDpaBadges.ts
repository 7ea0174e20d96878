import { ordinal } from '#core/amounts';
import { Palette } from '#core/appearance/palette';
import { html, truncate, type Markup } from '#core/markup';
import { money, nothing, numberOf, type Allocation } from './rowData';
import { hoverStat } from './subscriptionBadge';

export function sinkingFund(colour = '', fund: string | null = ''): Markup {
  if (!fund) return nothing;
  const paint = colour
    ? html` style="background: ${Palette.badgeGradient(colour)}; box-shadow: ${Palette.badgeShadow(colour)}; color: ${Palette.readableText(colour)}"`
    : nothing;
  return html`<span class="sinkingFundIndicator"><span class="sinkingFundIndicatorLabel badge badge-purple"${paint}>SF</span><span class="subscriptionIndicatorHover hover-card"><span class="hoverEyebrow">Sinking fund</span><span class="hoverTitle">${truncate(fund, 23)}</span></span></span>`;
}

export function dpaHover(dpa: Allocation, name: string): Markup {
  if (!dpa?.isDpa) return nothing;
  const { specific = 1, installments = 1, start = '', end = '', total } = dpa;
  return html`<span class="dpaIndicator"><span class="dpaIndicatorLabel badge badge-blue">DPA</span><div class="dpaIndicatorHover hover-card">
<span class="hoverEyebrow">Deferred Payment Allocation</span>
<div class="hoverHeading"><span class="transactionName">${truncate(name, 23)}</span><span class="subscriptionHoverBadge badge">${ordinal(specific)} of ${installments}</span></div>
<div class="hoverStats">${[
    hoverStat('Installment', ordinal(specific)),
    hoverStat('Length', `${installments} Months`),
    hoverStat('Start Date', start),
    hoverStat('End Date', end),
  ]}</div>
<div class="hoverDivider"></div>
<div class="hoverFooter"><span>Allocated Total</span><b>${money(numberOf(total))}</b></div>
</div></span>`;
}
