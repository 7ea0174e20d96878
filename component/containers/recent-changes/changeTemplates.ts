import { merchantIcons } from '#containers/transaction/rows/icons';
import { formatMoney } from '#core/amounts';
import { formatDate, formatLongDate } from '#core/dates';
import { html, type Markup } from '#core/markup';
import { isRecord } from '#domain/json';
import { getEntryTone, getOperationLabel, readMoney, type RecentChangeEntry } from './changeEntry';
import { getBulkChangeGroups, type BulkChangeGroup } from './changeSets';

/** The day stands above its entries. */
const timeOf = (at: Date): string => at.toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' });

/** "DD/MM/YYYY", or nothing. */
function dateOf({ timestamp }: RecentChangeEntry): string {
  const at = new Date(timestamp);
  return Number.isNaN(at.getTime()) ? '' : formatDate(at, 'DD/MM/YYYY');
}

function dayOf(entry: RecentChangeEntry): string {
  const date = dateOf(entry);
  return date && formatLongDate(date);
}

/** When, and what is worth knowing; the date of the payment only where it is another than that of the change. */
function metaOf(entry: RecentChangeEntry): string {
  const date = dateOf(entry);
  const parts = entry.meta.split(' - ').filter((part) => part && part !== date);
  return [date ? timeOf(new Date(entry.timestamp)) : 'Just now', ...parts].join(' - ');
}

function amountOf({ amount, metadata }: RecentChangeEntry): Markup | null {
  const { before, after, beforeTarget, afterTarget } = metadata;
  const change = [isRecord(before) ? before.amount : undefined, isRecord(after) ? after.amount : undefined].map(readMoney);
  const [old, now] = change.every(Number.isFinite) ? change : [beforeTarget, afterTarget].map(readMoney);
  if (Number.isFinite(old) && Number.isFinite(now) && old !== now)
    return html`<span class="recentChangeAmount recentChangeAmount--change">${formatMoney(old)}<i class="recentChangeAmountArrow icon-arrow-right" role="img" aria-label="to"></i>${formatMoney(now)}</span>`;
  return amount === null ? null : html`<span class="recentChangeAmount">${formatMoney(amount)}</span>`;
}

function changeGroup({ merchant, count, changes }: BulkChangeGroup): Markup {
  return html`<div class="recentChangeSetGroup">
    <p class="recentChangeSetMerchant"><span class="recentChangeSetMerchantName truncate">${merchant}</span>${
      count > 1 ? html`<span class="recentChangeSetCount muted">${count} transactions affected</span>` : ''
    }</p>
    ${changes.map(
      ({ label, before, after }) => html`<p class="recentChangeSetRow">
        <span class="recentChangeSetField muted">${label}</span>
        <span class="recentChangeSetValue"><span>${before}</span><i class="recentChangeSetArrow icon-arrow-right" role="img" aria-label="to"></i><span>${after}</span></span>
      </p>`,
    )}
  </div>`;
}

function changeEntry(entry: RecentChangeEntry): Markup {
  const groups = getBulkChangeGroups(entry.metadata);
  const amount = amountOf(entry);
  const badge = html`<span class="recentChangeBadge badge">${getOperationLabel(entry)}</span>`;
  return html`<article class="recentChangeItem" data-change="${entry.id}">
    <div class="recentChangeRow recentChangeRow--${getEntryTone(entry)}">
      <div class="recentChangeIdentity">
        <span class="recentChangeIcon" aria-hidden="true">${merchantIcons(entry.title || '?', '')}</span>
        <div class="recentChangeCopy">
          <p class="recentChangeEyebrow caption">${entry.eyebrow}</p>
          <p class="recentChangeTitleLine"><span class="recentChangeTitle truncate" title="${entry.title}">${entry.title}</span>${amount ? '' : badge}</p>
          <p class="recentChangeMeta caption truncate">${metaOf(entry)}</p>
        </div>
      </div>
      ${amount ? html`<div class="recentChangeAmountWrap">${badge}${amount}</div>` : ''}
    </div>
    ${groups.length > 0 ? html`<div class="recentChangeDetails"><div class="recentChangeDetailsPanel">${groups.map(changeGroup)}</div></div>` : ''}
  </article>`;
}

/** The entries as they come, under the day on which each was made. */
export function changeList(entries: readonly RecentChangeEntry[]): Markup {
  return html`${entries.map((entry, index) => {
    const day = dayOf(entry);
    const isNewDay = index === 0 || day !== dayOf(entries[index - 1]);
    return html`${isNewDay ? html`<h3 class="recentChangesDateDivider caption">${day || 'Unknown date'}</h3>` : ''}${changeEntry(entry)}`;
  })}`;
}
