import { ledgerModes, type LedgerMode } from '../session/attributes';
import type { MappedRows } from './mappedRows';

/** Money in and money out under one ledger are most likely two; a warning for the person, or nothing. */
export function findMixedSigns(rows: MappedRows): string {
  const seen = new Map<LedgerMode, { below: number; above: number }>();
  for (const row of rows.visible) {
    const mode = rows.getLedgerMode(row);
    const { pence } = rows.getAmount(row);
    if (!mode || !pence) continue;
    const counts = seen.get(mode) ?? { below: 0, above: 0 };
    counts[pence < 0 ? 'below' : 'above'] += 1;
    seen.set(mode, counts);
  }
  const [mixed] = [...seen].filter(([, { below, above }]) => below && above);
  if (!mixed) return '';
  const [mode, { below, above }] = mixed;
  return `${ledgerModes[mode].label} gets ${below} amounts below zero and ${above} above. An IF block on the amount tells them apart.`;
}
