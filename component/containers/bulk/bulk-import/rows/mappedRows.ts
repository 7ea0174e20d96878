import type { Day } from '#domain/dates';
import type { AmountReading } from '../reading/amounts';
import { getTargetKeys, ledgerModes, transactionAttributes, type LedgerMode } from '../session/attributes';
import { getAmountReadings, getDayReadings } from '../session/columnReadings';
import { getConditionBlockHeader, matchValues } from '../session/conditions';
import { getConnectionPairs, getConnectionTargets } from '../session/connections';
import type { CsvHeader, CsvValue, ImportSession } from '../session/importSession';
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

/** What the lines make of each row of the file. Made anew after every change, which takes milliseconds. */
export class MappedRows {
  readonly merchantHeader: CsvHeader | null;
  /** Those that would be imported, by their place in the file. */
  readonly visible: readonly number[];
  readonly #sources: ReadonlyMap<string, readonly Source[]>;

  constructor(private readonly session: ImportSession) {
    this.merchantHeader = getMerchantHeader(session);
    this.#sources = new Map(transactionAttributes.map((attribute) => [attribute.key, findSources(session, getTargetKeys(attribute))]));
    this.visible = findVisibleRows(session);
  }

  /** Whether anything leads to an attribute. */
  isConnected(attribute: string): boolean {
    return attribute === 'category' ? this.merchantHeader !== null : this.#sources.get(attribute)!.length > 0;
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
    return header ? getAmountReadings(header)[header.valueIndexes[row]] : { pence: null };
  }

  getDay(row: number): Day | null {
    const header = this.#findSource('date', row)?.header;
    return header ? getDayReadings(header)[header.valueIndexes[row]] : null;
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
      const matches = reached.length ? (matchValues(header, condition) ?? []) : [];
      return reached.map((target) => ({ header, matches, ...ledger(target) }));
    });
  });
  return [...direct, ...conditional];
}

const previewRow = getDeletedKey('previewRow', '');

function findVisibleRows(session: ImportSession): number[] {
  const filters: { header: CsvHeader; passes: readonly boolean[] }[] = [];
  for (const header of session.headers) {
    const deleted = getDeletedValueIndexes(session, header);
    if (deleted.size) filters.push({ header, passes: header.values.map((_value, index) => !deleted.has(index)) });
  }
  for (const block of getVisibleConditionBlocks(session)) {
    const header = getConditionBlockHeader(session, block);
    if (!header) continue;
    const asked = getVisibleConditions(session, block).filter(({ id }) => getConnectionTargets(session, id).length > 0);
    const answers = asked.map((condition) => matchValues(header, condition)).filter((matches) => matches !== null);
    if (answers.length) filters.push({ header, passes: header.values.map((_value, index) => answers.some((matches) => matches[index])) });
  }
  const deletedRows = new Set(
    [...session.deletedItems].filter((key) => key.startsWith(previewRow)).map((key) => Number(key.slice(previewRow.length))),
  );
  const rows: number[] = [];
  for (let row = 0; row < session.rowCount; row += 1) {
    const passes = filters.every((filter) => filter.passes[filter.header.valueIndexes[row]]);
    if (passes && !deletedRows.has(row)) rows.push(row);
  }
  return rows;
}
