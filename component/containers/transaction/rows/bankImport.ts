import { html, type Markup } from '#core/markup';
import type { BankImportBadge } from '#domain/ledger/entry';
import { nothing } from './rowData';
import { detailLabel } from './rowParts';

type Badge = Partial<BankImportBadge> | null | undefined;

/** Marks a row that a bank import made, and names the imports the user hasn't seen yet. */
export function bankImportRowPresentation(badges: Badge | readonly Badge[]): { className: string; dataAttribute: Markup } {
  const imports = [badges].flat().filter((badge) => Boolean(badge?.bankImportId?.trim())) as Partial<BankImportBadge>[];
  if (imports.length === 0) return { className: '', dataAttribute: nothing };
  const unseen = imports.filter((badge) => badge.unseen).map((badge) => badge.bankImportId!);
  return {
    className: ` bankAutoImportRow${unseen.length > 0 ? ' bankAutoImportUnseen' : ''}`,
    dataAttribute: unseenAttribute(unseen),
  };
}

function unseenAttribute(ids: readonly string[]): Markup {
  if (ids.length === 0) return nothing;
  return ids.length === 1 ? html` data-bank-auto-import-id="${ids[0]}"` : html` data-bank-auto-import-ids="${ids.join(',')}"`;
}

export function bankImportDetail(badge: Badge): Markup {
  if (!badge?.bankImportId?.trim()) return nothing;
  return detailLabel('Bank sync', `Imported from ${badge.accountLabel?.trim() || 'a connected bank'}`, 'bankImportDetail');
}
