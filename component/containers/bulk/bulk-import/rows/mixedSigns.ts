import { quoteValues } from '../reading/valueKey';
import { ledgerModes, type LedgerMode } from '../session/attributes';
import type { ImportSession } from '../session/importSession';
import type { MappedRows } from './mappedRows';

interface Signs {
  below: number[];
  above: number[];
}

/** Money in and money out under one ledger are most likely two; a warning for the person, or nothing. */
export function findMixedSigns({ reviewEdits }: ImportSession, rows: MappedRows): string {
  const seen = new Map<LedgerMode, Signs>();
  for (const row of rows.visible) {
    const mode = reviewEdits.get(row)?.mode ?? rows.getLineMode(row);
    const { pence, foreign } = rows.getAmount(row);
    const amount = pence ?? foreign;
    if (!mode || !amount) continue;
    const signs = seen.get(mode) ?? { below: [], above: [] };
    signs[amount < 0 ? 'below' : 'above'].push(row);
    seen.set(mode, signs);
  }
  const advice = (odd: readonly number[]) => {
    const names = new Set(odd.map((row) => rows.getText('merchant', row)).filter(Boolean));
    return `An IF block on the amount tells them apart${names.size ? `: look at ${quoteValues([...names])}` : ''}.`;
  };
  const [mixed] = [...seen].filter(([, { below, above }]) => below.length && above.length);
  if (mixed) {
    const [mode, { below, above }] = mixed;
    const odd = below.length < above.length ? below : above;
    return `${ledgerModes[mode].label} gets ${below.length} ${below.length === 1 ? 'amount' : 'amounts'} below zero and ${above.length} above. ${advice(odd)}`;
  }
  const [income, spending] = [seen.get('income'), seen.get('spending')];
  if (!income?.below.length || !spending?.below.length) return '';
  return `Income and Spending both get amounts below zero. ${advice(income.below)}`;
}
