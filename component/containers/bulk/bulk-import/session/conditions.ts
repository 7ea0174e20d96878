import { UserState } from '#core/state/userState';
import { parseDay, type Day } from '#domain/dates';
import { hasSigns, type AmountReading } from '../reading/amounts';
import { blankLabel, normaliseCsvValueKey } from '../reading/valueKey';
import { ledgerModes } from './attributes';
import { cellsOf, getAmountReadings, getDayReadings, tellsOfBill } from './columnReadings';
import { getConnectionSources, getConnectionTargets, isConditionSource } from './connections';
import type { BlockCondition, ConditionBlock, CsvHeader, ImportSession } from './importSession';
import {
  getConditionEntryId,
  getDeletedValueIndexes,
  getHeaderById,
  getLabelBlock,
  getVisibleConditions,
  getVisibleCsvValues,
  isDeleted,
} from './items';

interface ConditionOption {
  rawValue: string;
  label: string;
}

/** What an IF block asks about its column. */
export interface ConditionConfig {
  kind: 'value' | 'number' | 'date';
  prefix: string;
  placeholder: string;
  options: ConditionOption[];
}

const amountConditions = {
  '__condition:number:negative': { label: 'Negative Value', holds: (pence: number) => pence < 0 },
  '__condition:number:positive': { label: 'Positive Value', holds: (pence: number) => pence > 0 },
  '__condition:number:zero': { label: 'Zero Value', holds: (pence: number) => pence === 0 },
};

type AmountCondition = keyof typeof amountConditions;

const isAmountCondition = (value: string): value is AmountCondition => Object.hasOwn(amountConditions, value);
const toOption = (value: AmountCondition): ConditionOption => ({ rawValue: value, label: amountConditions[value].label });

/** Chosen for the rows whose cell is empty. */
const blankCondition = '__condition:blank';

/** What a condition asks for, in few words. */
export function describeCondition({ value, from, to }: Omit<BlockCondition, 'id'>): string {
  if (from || to) return `${from || '…'} - ${to || '…'}`;
  return value ? optionFor(value).label : 'Choose value';
}

/** The column that leads into an IF block. */
export function getConditionBlockHeader(session: ImportSession, block: ConditionBlock): CsvHeader | undefined {
  const header = getHeaderById(session, getConnectionSources(session, getConditionEntryId(block))[0] ?? '');
  return header && !isDeleted(session, 'header', header.id) ? header : undefined;
}

export function getConditionBlockConditionConfig(session: ImportSession, block: ConditionBlock): ConditionConfig {
  const header = getConditionBlockHeader(session, block);
  const conditions = getVisibleConditions(session, block);
  const config = header ? getColumnConditionConfig(session, header, conditions) : valueConfig([]);
  if (config.kind === 'date') return config;
  // A month without refunds must not lose what was chosen for them.
  const kept = conditions.map(({ value }) => value).filter((value) => value && !config.options.some(({ rawValue }) => rawValue === value));
  return { ...config, options: [...config.options, ...[...new Set(kept)].map(optionFor)] };
}

function optionFor(value: string): ConditionOption {
  if (isAmountCondition(value)) return toOption(value);
  return { rawValue: value, label: value === blankCondition ? blankLabel : value };
}

const valueConfig = (options: ConditionOption[]): ConditionConfig => ({
  kind: 'value',
  prefix: 'When value is',
  placeholder: options.length ? 'Choose value' : 'Choose condition',
  options,
});

function getColumnConditionConfig(session: ImportSession, header: CsvHeader, conditions: readonly BlockCondition[]): ConditionConfig {
  const deleted = getDeletedValueIndexes(session, header);
  const filled = header.values.flatMap(({ rawValue }, index) => (rawValue && !deleted.has(index) ? [index] : []));
  // One cell that says nothing doesn't make a column of amounts anything else.
  const areMost = (read: readonly unknown[]) => read.length * 2 > filled.length;
  const amounts = getAmountReadings(header).map(getSignedAmount);
  const read = filled.map((index) => amounts[index]).filter((amount) => amount !== null);
  const has = (condition: AmountCondition) => read.some(amountConditions[condition].holds);
  const hasBothSigns = has('__condition:number:negative') && has('__condition:number:positive');
  if (areMost(read) && (hasBothSigns || conditions.some(({ value }) => isAmountCondition(value)))) {
    const options = [toOption('__condition:number:negative'), toOption('__condition:number:positive')];
    if (has('__condition:number:zero')) options.push(toOption('__condition:number:zero'));
    return { kind: 'number', prefix: 'When amount is', placeholder: 'Choose amount condition', options };
  }
  const days = getDayReadings(session, header);
  if (areMost(filled.filter((index) => days[index] !== null)))
    return { kind: 'date', prefix: 'When date is', placeholder: 'Choose date range', options: [] };
  return valueConfig(getVisibleCsvValues(session, header).map(({ rawValue, label }) => ({ rawValue: rawValue || blankCondition, label })));
}

/** What a payment cost may be open while it is clear that it was one. */
export const getSignedAmount = ({ pence, foreign }: AmountReading) => pence ?? foreign ?? null;

/** What a condition would have to ask for to hold for a row's cell. */
export function describeUnaskedValue({ kind }: ConditionConfig, header: CsvHeader, row: number): string {
  const index = header.valueIndexes[row];
  const amount = kind === 'number' ? getSignedAmount(getAmountReadings(header)[index]) : null;
  const fitting = amount !== null && Object.values(amountConditions).find(({ holds }) => holds(amount));
  return fitting ? fitting.label : header.values[index].label;
}

/** What was chosen for days says nothing about amounts: choices of another kind than the block's column has go. */
export function forgetUnfitChoices(session: ImportSession, block: ConditionBlock): void {
  const { kind } = getConditionBlockConditionConfig(session, block);
  for (const condition of block.conditions) {
    const { value, from, to } = condition;
    const chosen = from || to ? 'date' : isAmountCondition(value) ? 'number' : 'value';
    if (chosen !== kind) Object.assign(condition, { value: '', from: '', to: '' });
  }
}

export function isConditionComplete({ kind }: ConditionConfig, condition: BlockCondition): boolean {
  if (kind !== 'date') return condition.value !== '';
  const range = getConditionDateRange(condition);
  return range !== null && range.from <= range.to;
}

interface DateRange {
  from: Day;
  to: Day;
}

/** Null while neither end is set, or one isn't a day. */
function getConditionDateRange({ from, to }: BlockCondition): DateRange | null {
  if (!from && !to) return null;
  const range = { from: from ? parseDay(from) : 0, to: to ? parseDay(to) : Infinity };
  return range.from === null || range.to === null ? null : (range as DateRange);
}

/**
 * As `matchValues`. A credit card's file without any sign or mark lists purchases: the condition that leads to Spending then
 * holds for all of them, whatever last month's marks made of their signs. Where a bill was paid, amounts without a sign are
 * those that reached the card.
 */
export function matchCondition(session: ImportSession, header: CsvHeader, condition: BlockCondition): boolean[] | null {
  if (!isAmountCondition(condition.value) || !listsPurchases(session, header)) return matchValues(session, header, condition);
  const isSpending = getConnectionTargets(session, condition.id).includes(ledgerModes.spending.target);
  return getAmountReadings(header).map((reading) => isSpending && Boolean(getSignedAmount(reading)));
}

/** Whether a condition holds only because a file without any sign is taken for a list of purchases. */
export function assumesPurchases(session: ImportSession, header: CsvHeader, condition: BlockCondition): boolean {
  const isAssumed = isAmountCondition(condition.value) && listsPurchases(session, header);
  const holds = (matches: readonly boolean[] | null) => matches?.includes(true) === true;
  return isAssumed && holds(matchCondition(session, header, condition)) && !holds(matchValues(session, header, condition));
}

function listsPurchases(session: ImportSession, header: CsvHeader): boolean {
  const [source = ''] = getConnectionSources(session, 'card');
  const card = getLabelBlock(session, source)?.value ?? '';
  return (
    UserState.CARDS.CREDIT.includes(card) &&
    !hasSigns(cellsOf(header)) &&
    getConnectionSources(session, ledgerModes.spending.target).some(isConditionSource) &&
    !session.headers.some((each) => getConnectionTargets(session, each.id).includes('merchant') && tellsOfBill(each))
  );
}

/** For each of the column's `values`, whether the condition holds; null for a condition without a choice, which asks nothing. */
export function matchValues(session: ImportSession, header: CsvHeader, condition: BlockCondition): boolean[] | null {
  const range = getConditionDateRange(condition);
  if (range) return getDayReadings(session, header).map((day) => day !== null && day >= range.from && day <= range.to);
  const { value } = condition;
  if (!value) return null;
  if (isAmountCondition(value)) {
    const { holds } = amountConditions[value];
    return getAmountReadings(header).map((reading) => {
      const amount = getSignedAmount(reading);
      return amount !== null && holds(amount);
    });
  }
  const key = normaliseCsvValueKey(value);
  return header.values.map(({ rawValue }) => normaliseCsvValueKey(rawValue || blankCondition) === key);
}
