import { html, type Markup } from '#core/markup';
import type { BankTransactionMapping } from '#domain/bankReview';

const groups: [title: string, outcomes: BankTransactionMapping['outcome'][]][] = [
  ['Import', ['import']],
  ['Brokerage Transfer', ['brokerage_transfer', 'brokerage_passthrough']],
  ['Loan Repayment', ['loan_repayment']],
];

const goOn = 'Restore it, or review another payment to replace this mapping.';
const reasons: Record<string, string> = {
  user_paused: 'Paused by you.',
  bank_consent_expired: 'Bank consent has expired. Reconnect the bank to continue.',
  brokerage_missing: 'The brokerage destination is unavailable. Check the connection before resuming.',
  card_missing: `The card of this mapping is gone. ${goOn}`,
  loan_missing: `The loan of this mapping is gone. ${goOn}`,
};

function lastApplied(moment: string | null): string {
  const time = Date.parse(moment ?? '');
  if (Number.isNaN(time)) return 'Not applied yet';
  return `Last applied ${new Intl.DateTimeFormat('en-GB', { dateStyle: 'short' }).format(time)}`;
}

function mappingRow(mapping: BankTransactionMapping): Markup {
  const { id, mode, status, statusReason, when, then: outcome, lastMatchedAt, matchCount } = mapping;
  const isActive = status === 'active';
  const count = Math.max(0, Number(matchCount) || 0);
  const reason = !isActive && statusReason ? (reasons[statusReason] ?? `A remembered destination is unavailable. ${goOn}`) : '';
  return html`<article class="bankMappingCard" data-mapping-row="${id}">
<div class="bankMappingHead"><span class="bankMappingMode caption">${mode === 'automatic' ? 'Automatic' : 'Review required'}</span><label>${isActive ? 'Active' : 'Paused'}<input class="switch bankMappingStatus" type="checkbox" role="switch" data-mapping-id="${id}" aria-label="Activate mapping: ${when}"${isActive ? ' checked' : ''}></label></div>
<dl><dt>When</dt><dd>${when}</dd><dt>Then</dt><dd>${outcome}</dd></dl>
${reason ? html`<p class="bankMappingReason">${reason}</p>` : ''}
<footer class="bankMappingFooter"><span class="caption">${lastApplied(lastMatchedAt)} · ${count === 1 ? '1 match' : `${count} matches`}</span><button type="button" class="control bankMappingDelete" data-mapping-id="${id}" aria-label="Delete mapping: ${when}">Delete</button></footer>
</article>`;
}

export function mappingList(mappings: readonly BankTransactionMapping[]): Markup {
  if (mappings.length === 0)
    return html`<p class="bankMappingsEmpty muted">No transaction mappings yet. Remember your choices when reviewing a bank payment to create one.</p>`;
  return html`${groups.map(([title, outcomes]) => {
    const members = mappings.filter(({ outcome }) => outcomes.includes(outcome));
    return members.length === 0 ? '' : html`<section class="bankMappingsGroup"><h3>${title}</h3>${members.map(mappingRow)}</section>`;
  })}`;
}
