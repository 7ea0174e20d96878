import { UserState } from '#core/state/userState';
import { currencies } from '#domain/currencies';
import type { Day } from '#domain/dates';
import { isCardBill } from '#domain/ledger/cardMovements';
import { remembered } from '#domain/remembered';
import type { AmountReading } from '../reading/amounts';
import { normaliseCsvValueKey } from '../reading/valueKey';
import { findForeignCurrency } from '../session/amountCurrency';
import { getTargetKeys, ledgerModes, transactionAttributes, type LedgerMode } from '../session/attributes';
import { getAmountReadings, getDayReadings } from '../session/columnReadings';
import { getConditionBlockHeader, matchCondition } from '../session/conditions';
import { getConnectionPairs, getConnectionTargets } from '../session/connections';
import type { CsvHeader, CsvValue, ImportSession } from '../session/importSession';
import { getHeaderById, getLabelBlock, getVisibleConditionBlocks, getVisibleConditions, getVisibleHeaders } from '../session/items';
import { getMerchantHeader } from '../session/mappedSources';
import { getMerchantCategoryValue, getMerchantValueName } from '../session/merchantChoices';
import { CardMovements, type CardMovement } from './cardMovements';
import { findOtherSide, type OtherSide } from './otherSide';
import { sortRows, type UnaskedRow } from './sortedRows';

/** One thing that can say what an attribute of a row is; without an answer an earlier one counts. */
interface Source {
  header?: CsvHeader;
  /** For each of the column's values, whether the line is open to it. */
  matches?: readonly boolean[];
  /** What every row gets that the line is open to; otherwise its cell. */
  text?: string;
  mode?: LedgerMode;
}

const regionsByKey = new Map(Object.keys(currencies).map((region) => [normaliseCsvValueKey(region), region]));
const modesByTarget = new Map(Object.entries(ledgerModes).map(([mode, { target }]) => [target, mode as LedgerMode]));

/** What the lines make of each row of the file. Made anew after every change, which takes milliseconds. */
export class MappedRows {
  readonly merchantHeader: CsvHeader | null;
  /** Those that would be imported, by their place in the file. */
  readonly visible: readonly number[];
  /** Those that would be, had nobody taken them out, alone or with their merchant. */
  readonly leftOut: readonly number[];
  /** Those that stay out though nobody took them out. */
  readonly unasked: readonly UnaskedRow[];
  readonly #sources: ReadonlyMap<string, readonly Source[]>;
  readonly #currencies = new Map<CsvHeader, (row: number) => string>();
  readonly #otherSide: OtherSide | null;
  readonly #movements: CardMovements;
  #billColumns?: readonly CsvHeader[];
  #bought?: ReadonlySet<CsvValue | null>;
  readonly #days = new Map<CsvHeader, readonly (Day | null)[]>();

  constructor(private readonly session: ImportSession) {
    this.merchantHeader = getMerchantHeader(session);
    this.#otherSide = findOtherSide(session, this.merchantHeader);
    this.#movements = new CardMovements(session, (value) => this.#findBought().has(value));
    this.#sources = new Map(transactionAttributes.map((attribute) => [attribute.key, findSources(session, getTargetKeys(attribute))]));
    ({ visible: this.visible, leftOut: this.leftOut, unasked: this.unasked } = sortRows(session));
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
    if (attribute === 'card') return this.getCardMovement(row)?.card ?? this.getAccountCard(row);
    if (attribute === 'ledger') return ledgerModes[this.getLedgerMode(row)!]?.label ?? '';
    if (attribute === 'region') return this.#getRegion(row);
    const source = this.#findSource(attribute, row);
    if (!source) return '';
    const { header, text } = source;
    if (text !== undefined || !header) return text ?? '';
    if (attribute !== 'merchant') return header.rowValues[row];
    return getMerchantValueName(this.session, valueAt(header === this.merchantHeader ? this.#getMerchantColumn(row)! : header, row));
  }

  /** Banks write countries in their own way, and fees have none. */
  #getRegion(row: number): string {
    if (!this.isConnected('region')) return '';
    const { header, text } = this.#findSource('region', row) ?? {};
    return text ?? regionsByKey.get(normaliseCsvValueKey(header?.rowValues[row])) ?? UserState.REGION ?? '';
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
    const currencyOf = this.#currencies.get(header) ?? findForeignCurrency(this.session, header) ?? (() => '');
    this.#currencies.set(header, currencyOf);
    return currencyOf(row);
  }

  #getDays(header: CsvHeader): readonly (Day | null)[] {
    const days = this.#days.get(header) ?? getDayReadings(this.session, header);
    this.#days.set(header, days);
    return days;
  }

  getLedgerMode(row: number): LedgerMode | null {
    return this.getCardMovement(row)?.mode ?? this.getLineMode(row);
  }

  /** The ledger that the lines lead to, whatever the payment has to do with a credit card. */
  getLineMode(row: number): LedgerMode | null {
    return this.#findSource('ledger', row)?.mode ?? null;
  }

  /** What the lines lead to for the account's card, as the file has it. */
  getLineCard(row: number): string {
    const { header, text } = this.#findSource('card', row) ?? {};
    return text ?? header?.rowValues[row] ?? '';
  }

  /** The card of the account, also where the file names that by its number. */
  getAccountCard(row: number): string {
    const card = this.getLineCard(row);
    return this.session.accountCards.get(card) ?? card;
  }

  /** What a condition asks of the merchant's own text holds against everything that is known of cards. */
  getCardMovement(row: number): CardMovement | null {
    const source = this.#findSource('ledger', row);
    const value = this.getMerchantValue(row);
    if (!source?.mode || !value || (source.matches && source.header === this.merchantHeader)) return null;
    return this.#movements.find(value, source.mode, this.getAccountCard(row), this.#findBillText(row));
  }

  #findBillText(row: number): string {
    this.#billColumns ??= getVisibleHeaders(this.session).filter(
      (header) => header !== this.merchantHeader && findBills(header.values).size,
    );
    return this.#billColumns.find(({ values, valueIndexes }) => findBills(values).has(valueIndexes[row]))?.rowValues[row] ?? '';
  }

  #findBought(): ReadonlySet<CsvValue | null> {
    return (this.#bought ??= new Set(
      this.visible.filter((row) => this.getLineMode(row) === 'spending').map((row) => this.getMerchantValue(row)),
    ));
  }

  /** The merchant as the file writes it. */
  getMerchantValue(row: number): CsvValue | null {
    const header = this.#getMerchantColumn(row);
    return header && valueAt(header, row);
  }

  #getMerchantColumn(row: number): CsvHeader | null {
    const { header, isPayer } = this.#otherSide ?? {};
    if (!header?.rowValues[row]) return this.merchantHeader;
    // Until the lines say it, the amount's sign does.
    const mode = this.getLineMode(row) ?? ((this.getAmount(row).pence ?? 0) > 0 ? 'income' : 'spending');
    return mode === (isPayer ? 'income' : 'spending') ? header : this.merchantHeader;
  }

  getCategory(row: number): string {
    const value = this.getMerchantValue(row);
    const mode = this.getLedgerMode(row);
    return value && mode ? getMerchantCategoryValue(this.session, value, mode, this.getCardMovement(row)?.isMoneyBack) : '';
  }

  #findSource(attribute: string, row: number): Source | undefined {
    return this.#sources.get(attribute)!.findLast(({ header, matches, text }) => {
      const isOpen = !matches || matches[header!.valueIndexes[row]];
      // Payments without a merchant are one too, "Blank", and can be given a name.
      return isOpen && (attribute === 'merchant' || (text ?? header?.rowValues[row] ?? '') !== '');
    });
  }
}

const findBills = remembered(
  (values: CsvHeader['values']) => new Set(values.flatMap(({ rawValue }, index) => (isCardBill(rawValue) ? [index] : []))),
);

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
      const matches = reached.length ? (matchCondition(session, header, condition) ?? []) : [];
      return reached.map((target) => ({ header, matches, ...ledger(target) }));
    });
  });
  return [...direct, ...conditional];
}
