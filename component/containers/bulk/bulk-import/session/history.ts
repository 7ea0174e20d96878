import type { BlockCondition, ImportSession, ImportStep, LabelBlock } from './importSession';
import { getCondition } from './items';
import type { MerchantChoice } from './merchantChoices';

/** What can be undone. Only what a change touched is kept, so that undoing it leaves later work alone. */
interface MappingState {
  connections?: [source: string, targets: string[]][];
  labels: Map<string, Pick<LabelBlock, 'value' | 'values'>>;
  /** A line from another column into an IF block empties them. */
  conditions: Map<string, BlockCondition>;
  deleted: Map<string, boolean>;
  merchants: Map<string, MerchantChoice | undefined>;
}

interface ChangeTexts {
  /** What the person reads when the change is undone, and when it is done again. */
  undone: string;
  redone: string;
}

export interface HistoryEntry extends ChangeTexts {
  step: ImportStep;
  before: MappingState;
  after: MappingState;
}

/** Runs a change and keeps what it did. False when it did nothing. */
export function recordChange(session: ImportSession, texts: ChangeTexts, change: () => void): boolean {
  const { step } = session;
  const old = snapshot(session);
  change();
  const entry: HistoryEntry = { ...texts, step, ...compare(old, snapshot(session)) };
  if (isEmpty(entry.after)) return false;
  session.undoStack.push(entry);
  session.redoStack = [];
  return true;
}

/** The review has no lines: from there, only what was deleted there comes back, and only until the rest is uploaded. */
export function canTravel({ step, upload }: ImportSession, stack: readonly HistoryEntry[]): boolean {
  const entry = stack.at(-1);
  if (!entry) return false;
  return entry.step === 'review' ? upload === 'open' : step !== 'review';
}

export function undoChange(session: ImportSession): string {
  const entry = session.undoStack.pop();
  if (!entry) return '';
  session.redoStack.push(entry);
  restore(session, entry.before, entry.step);
  return entry.undone;
}

export function redoChange(session: ImportSession): string {
  const entry = session.redoStack.pop();
  if (!entry) return '';
  session.undoStack.push(entry);
  restore(session, entry.after, entry.step);
  return entry.redone;
}

interface Snapshot {
  connections: ImportSession['connections'];
  labels: MappingState['labels'];
  conditions: MappingState['conditions'];
  deleted: ReadonlySet<string>;
  merchants: ReadonlyMap<string, MerchantChoice>;
}

function snapshot(session: ImportSession): Snapshot {
  return {
    connections: new Map(session.connections),
    labels: new Map(session.labelBlocks.map(({ id, value, values }) => [id, { value, values: [...values] }])),
    conditions: new Map(session.conditionBlocks.flatMap(({ conditions }) => conditions.map((each) => [each.id, { ...each }]))),
    deleted: new Set(session.deletedItems),
    merchants: new Map(session.merchants),
  };
}

const emptyState = (): MappingState => ({ labels: new Map(), conditions: new Map(), deleted: new Map(), merchants: new Map() });

function compare(old: Snapshot, now: Snapshot): Pick<HistoryEntry, 'before' | 'after'> {
  const before = emptyState();
  const after = emptyState();
  if (JSON.stringify([...old.connections]) !== JSON.stringify([...now.connections])) {
    before.connections = [...old.connections];
    after.connections = [...now.connections];
  }
  for (const [id, label] of now.labels) {
    const oldLabel = old.labels.get(id);
    if (!oldLabel || JSON.stringify(oldLabel) === JSON.stringify(label)) continue;
    before.labels.set(id, oldLabel);
    after.labels.set(id, label);
  }
  for (const [id, condition] of now.conditions) {
    const oldCondition = old.conditions.get(id);
    if (!oldCondition || JSON.stringify(oldCondition) === JSON.stringify(condition)) continue;
    before.conditions.set(id, oldCondition);
    after.conditions.set(id, condition);
  }
  for (const key of new Set([...old.deleted, ...now.deleted])) {
    if (old.deleted.has(key) === now.deleted.has(key)) continue;
    before.deleted.set(key, old.deleted.has(key));
    after.deleted.set(key, now.deleted.has(key));
  }
  for (const key of new Set([...old.merchants.keys(), ...now.merchants.keys()])) {
    if (old.merchants.get(key) === now.merchants.get(key)) continue;
    before.merchants.set(key, old.merchants.get(key));
    after.merchants.set(key, now.merchants.get(key));
  }
  return { before, after };
}

function isEmpty({ connections, labels, conditions, deleted, merchants }: MappingState): boolean {
  return !connections && labels.size + conditions.size + deleted.size + merchants.size === 0;
}

function restore(session: ImportSession, state: MappingState, step: ImportStep): void {
  const isDeletion = state.deleted.size > 0;
  if (state.connections) session.connections = new Map(state.connections);
  for (const [id, label] of state.labels) {
    const block = session.labelBlocks.find((each) => each.id === id);
    if (block) Object.assign(block, { ...label, values: [...label.values] });
  }
  for (const [id, condition] of state.conditions) Object.assign(getCondition(session, id) ?? {}, condition);
  for (const [key, isDeleted] of state.deleted) {
    if (isDeleted) session.deletedItems.add(key);
    else session.deletedItems.delete(key);
  }
  for (const [key, choice] of state.merchants) {
    if (choice) session.merchants.set(key, choice);
    else session.merchants.delete(key);
  }
  // A mapping is put right where it is seen; what was deleted comes back wherever one is.
  if (!isDeletion) session.step = step;
}
