import type { Day } from '#domain/dates';
import type { AmountReading } from '../reading/amounts';
import { findForeignCurrency } from '../session/amountCurrency';
import { getTargetKeys, ledgerModes, transactionAttributes, type LedgerMode } from '../session/attributes';
import { getAmountReadings, getDayReadings } from '../session/columnReadings';
import { getConditionBlockHeader, matchValues } from '../session/conditions';
import { getConnectionPairs, getConnectionTargets } from '../session/connections';
import type { ConditionBlock, CsvHeader, CsvValue, ImportSession } from '../session/importSession';
import {
  getDeletedKey,
  getDeletedValueIndexes,
  getHeaderById,
  getLabelBlock,
  getVisibleConditionBlocks,
  getVisibleConditions,
} from '../session/items';
import { getMerchantHeader } from '../session/mappedSources';
import { getMerchantCategoryValue, getMerchantValueName } from '../session/merchantChoices';

/** One thing that can say what an attribute of a row is; without an answer an earlier one counts. */
interface Source {
  header?: CsvHeader;
  /** For each of the column's values, whether the line is open to it. */
  matches?: readonly boolean[];
  /** What every row gets that the line is open to; otherwise its cell. */
  text?: string;
  mode?: LedgerMode;
}

const modesByTarget = new Map(Object.entries(ledgerModes).map(([mode, { target }]) => [target, mode as LedgerMode]));

/** A row that no condition of an IF block asks for. */
export interface UnaskedRow {
  row: number;
  header: CsvHeader;
  block: ConditionBlock;
}

/** What the lines make of each row of the file. Made anew after every change, which takes milliseconds. */
export class MappedRows {
  readonly merchantHeader: CsvHeader | null;
  /** Those that would be imported, by their place in the file. */
  readonly visible: readonly number[];
  /** Those that stay out though nobody took them out. */
  readonly unasked: readonly UnaskedRow[];
  readonly #sources: ReadonlyMap<string, readonly Source[]>;
  readonly #currencies = new Map<CsvHeader, (row: number) => string>();
  readonly #days = new Map<CsvHeader, readonly (Day | null)[]>();

  constructor(private readonly session: ImportSession) {
    this.merchantHeader = getMerchantHeader(session);
    this.#sources = new Map(transactionAttributes.map((attribute) => [attribute.key, findSources(session, getTargetKeys(attribute))]));
    ({ visible: this.visible, unasked: this.unasked } = sortRows(session));
  }

  /** Whether anything leads to an attribute. */
  isConnected(attribute: string): boolean {
    return attribute === 'category' ? this.merchantHeader !== null : this.#sources.get(attribute)!.length > 0;
  }

  /** The column that an attribute is read from. */
  getColumn(attribute: string): CsvHeader | undefined {
    return this.#sources.get(attribute)!.findLast(({ header, text }) => header && text === undefined)?.header;
  }

  /** What an attribute of a row is, in the file's own words but for merchants and categories. */
  getText(attribute: string, row: number): string {
    if (attribute === 'category') return this.getCategory(row);
    const source = this.#findSource(attribute, row);
    if (!source) return '';
    const { header, text } = source;
    if (text !== undefined || !header) return text ?? '';
    return attribute === 'merchant' ? getMerchantValueName(this.session, valueAt(header, row)) : header.rowValues[row];
  }

  getAmount(row: number): AmountReading {
    const header = this.#findSource('amount', row)?.header;
    if (!header) return { pence: null };
    const reading = getAmountReadings(header)[header.valueIndexes[row]];
    const currency = reading.pence ? this.#getCurrency(header, row) : '';
    return currency ? { pence: null, foreign: reading.pence!, currency } : reading;
  }

  /** The amount as the file writes it, with its currency. */
  getAmountText(row: number): string {
    return [this.getText('amount', row), this.getAmount(row).currency].filter(Boolean).join(' ');
  }

  getDay(row: number): Day | null {
    const header = this.#findSource('date', row)?.header;
    return header ? this.#getDays(header)[header.valueIndexes[row]] : null;
  }

  #getCurrency(header: CsvHeader, row: number): string {
    const currencyOf = this.#currencies.get(header) ?? findForeignCurrency(this.session, header);
    this.#currencies.set(header, currencyOf);
    return currencyOf(row);
  }

  #getDays(header: CsvHeader): readonly (Day | null)[] {
    const days = this.#days.get(header) ?? getDayReadings(this.session, header);
    this.#days.set(header, days);
    return days;
  }

  getLedgerMode(row: number): LedgerMode | null {
    return this.#findSource('ledger', row)?.mode ?? null;
  }

  /** The merchant as the file writes it. */
  getMerchantValue(row: number): CsvValue | null {
    return this.merchantHeader && valueAt(this.merchantHeader, row);
  }

  getCategory(row: number): string {
    const value = this.getMerchantValue(row);
    const mode = this.getLedgerMode(row);
    return value && mode ? getMerchantCategoryValue(this.session, value, mode) : '';
  }

  #findSource(attribute: string, row: number): Source | undefined {
    return this.#sources.get(attribute)!.findLast(({ header, matches, text }) => {
      const isOpen = !matches || matches[header!.valueIndexes[row]];
      // Payments without a merchant are one too, "Blank", and can be given a name.
      return isOpen && (attribute === 'merchant' || (text ?? header?.rowValues[row] ?? '') !== '');
    });
  }
}

const valueAt = ({ values, valueIndexes }: CsvHeader, row: number) => values[valueIndexes[row]];

/** IF blocks come last, for what they say holds over columns and labels. */
function findSources(session: ImportSession, targets: readonly string[]): Source[] {
  const ledger = (target: string) => {
    const mode = modesByTarget.get(target);
    return mode && { mode, text: ledgerModes[mode].label };
  };
  const direct = getConnectionPairs(session)
    .filter(({ target }) => targets.includes(target))
    .flatMap(({ source, target }): Source[] => {
      const header = getHeaderById(session, source);
      const label = getLabelBlock(session, source);
      if (header) return [{ header, ...ledger(target) }];
      return label ? [{ text: label.value, ...ledger(target) }] : [];
    });
  const conditional = getVisibleConditionBlocks(session).flatMap((block) => {
    const header = getConditionBlockHeader(session, block);
    if (!header) return [];
    return getVisibleConditions(session, block).flatMap((condition) => {
      const reached = getConnectionTargets(session, condition.id).filter((target) => targets.includes(target));
      const matches = reached.length ? (matchValues(session, header, condition) ?? []) : [];
      return reached.map((target) => ({ header, matches, ...ledger(target) }));
    });
  });
  return [...direct, ...conditional];
}

const previewRow = getDeletedKey('previewRow', '');

interface AskedBlock extends Omit<UnaskedRow, 'row'> {
  passes: readonly boolean[];
}

function sortRows(session: ImportSession): { visible: number[]; unasked: UnaskedRow[] } {
  const deletions = session.headers
    .map((header) => ({ header, deleted: getDeletedValueIndexes(session, header) }))
    .filter(({ deleted }) => deleted.size > 0);
  const blocks = getVisibleConditionBlocks(session).flatMap((block) => findAskedBlock(session, block) ?? []);
  const deletedRows = new Set(
    [...session.deletedItems].filter((key) => key.startsWith(previewRow)).map((key) => Number(key.slice(previewRow.length))),
  );
  const visible: number[] = [];
  const unasked: UnaskedRow[] = [];
  for (let row = 0; row < session.rowCount; row += 1) {
    if (deletedRows.has(row) || deletions.some(({ header, deleted }) => deleted.has(header.valueIndexes[row]))) continue;
    const closed = blocks.find(({ header, passes }) => !passes[header.valueIndexes[row]]);
    if (closed) unasked.push({ row, header: closed.header, block: closed.block });
    else visible.push(row);
  }
  return { visible, unasked };
}

function findAskedBlock(session: ImportSession, block: ConditionBlock): AskedBlock | null {
  const header = getConditionBlockHeader(session, block);
  if (!header) return null;
  const asked = getVisibleConditions(session, block).filter(({ id }) => getConnectionTargets(session, id).length > 0);
  const answers = asked.map((condition) => matchValues(session, header, condition)).filter((matches) => matches !== null);
  if (!answers.length) return null;
  return { header, block, passes: header.values.map((_value, index) => answers.some((matches) => matches[index])) };
}
