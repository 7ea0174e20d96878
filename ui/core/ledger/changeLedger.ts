import type { StoredRows } from '#domain/ledger/replies';
import type { ApiReply } from '#domain/reply';
import type { ResourceName } from '#domain/resources';
import { EventBus } from '../eventBus';
import { lostReply, UNCONFIRMED, type OrLost } from '../service/lostAnswer';
import { sendChange } from '../state/fresh';
import { clearBootstrapCaches } from '../state/storage';
import { confirmFigures, moveFigures } from './figures';
import { listOf, replaceRows, toEntries, type LedgerListName, type LedgerRows } from './ledgerLists';
import './ledgerTopics';
import { recountLedgerTotals } from './ledgerTotals';
import { rebuildMerchantIcons } from './merchantIconMap';
import { showTransactionWarning } from './transactionWarning';

export interface LedgerChange<Name extends LedgerListName, Reply extends ApiReply> {
  /** The list that the rows stand in: the ledger's, unless they are movements of the reserve. */
  in?: Name;
  /** Rows that go, as the list has them. */
  take?: readonly LedgerRows[Name][];
  /** Rows that come. Those that are new have no id until the reply brings it. */
  put?: readonly LedgerRows[Name][];
  /** What the server changes besides, and the page shows already or can do without. */
  alsoChanges?: readonly ResourceName[];
  /** What the server alone can work out: it is read again once the change is through. */
  reads?: readonly ResourceName[];
  source?: string;
  /** One request. It reads nothing that the change touches, or it would wait for itself. */
  send: () => Promise<Reply>;
  /** For a reply that is a success by name only. */
  isRefused?: (reply: Reply) => boolean;
  /**
   * What the person reads when it came to nothing; a reason that the server gives takes the place of `message`.
   * A function says it in its own way.
   */
  warn: { title: string; message: string } | ((refused: OrLost<ApiReply>) => void);
  /** How the recent changes tell of it; `details` that are empty are left out. */
  record?: { title: string; amount: number; details: readonly (string | false | null | undefined)[] };
}

/**
 * The one way to change money. The rows and all figures that follow from them change at once, then the server is told.
 * A refusal or a lost connection takes back exactly this change, whatever else is under way, and says why. Answers the
 * reply; what follows for a form alone comes after it.
 */
export async function changeLedger<Reply extends ApiReply & StoredRows, Name extends LedgerListName = 'transactions'>(
  change: LedgerChange<Name, Reply>,
): Promise<Reply | ApiReply> {
  const { in: list = 'transactions' as Name, put = [], alsoChanges = [], reads = [], source = 'ledger_mutation', record } = change;
  const hasRows = Boolean(change.take ?? change.put);
  const answer = send(change.send, [list, 'sinkingFunds', ...alsoChanges, ...reads]);
  const taken = hasRows ? show(list, change.take ?? [], put) : [];
  const reply = await answer;

  if (reply.success !== true || change.isRefused?.(reply as Reply)) {
    if (hasRows) show(list, put, taken);
    readAgain([list, ...reads]);
    explain(change.warn, reply);
    return { ...reply, success: false };
  }

  const isShown = hasRows && confirmRows(list, put, reply as StoredRows);
  EventBus.emit('Realtime:HydrateRequested', {
    appliedResources: isShown ? [list] : [],
    resourceVersions: reply.resourceVersions ?? null,
    resources: hasRows && !isShown ? [list, ...reads] : reads,
    source,
  });
  if (record) {
    const { title, amount, details } = record;
    EventBus.emit('RecentChanges:Record', { title, amount, meta: details.filter(Boolean).join(' - ') });
  }
  if (hasRows) announceConfirmed(list);
  else EventBus.emit('Financial:TotalsUpdated');
  confirmFigures();
  return reply;
}

/** Gives the rows that were there to be taken. */
function show<Name extends LedgerListName>(name: Name, take: readonly LedgerRows[Name][], put: readonly LedgerRows[Name][]) {
  const taken = replaceRows(name, take, put);
  moveFigures(toEntries(name, taken), toEntries(name, put));
  announceShown(name);
  return taken;
}

/** Always gives a reply: a lost connection counts as a refusal. */
async function send<Reply extends ApiReply>(request: () => Promise<Reply>, resources: readonly ResourceName[]): Promise<OrLost<ApiReply>> {
  let answer: Promise<unknown> | undefined;
  try {
    return (await sendChange(resources, () => (answer = request()))) ?? { success: false };
  } catch (failure) {
    console.warn('A change of the ledger got no answer', failure);
    // The server may have made it all the same, and may still say so.
    clearBootstrapCaches();
    answer?.then(
      () => readAgain(resources),
      () => {},
    );
    return { ...lostReply, message: 'No answer came. Your ledger will show whether the change was made.' };
  }
}

function explain(warn: LedgerChange<LedgerListName, ApiReply>['warn'], refused: OrLost<ApiReply>): void {
  if (typeof warn === 'function') warn(refused);
  else showTransactionWarning(refused.isLost ? UNCONFIRMED : warn.title, refused.message || warn.message);
}

function readAgain(resources: readonly ResourceName[]): void {
  EventBus.emit('Realtime:HydrateRequested', { resources, source: 'ledger_rollback' });
  if (!resources.includes('restEasy')) return;
  EventBus.emit('RestEasy:Change');
  EventBus.emit('Financial:SpendingList', { refreshRestEasy: true });
}

/** Puts the rows as the server has them in the place of those made here. False while one of them has no id. */
function confirmRows<Name extends LedgerListName>(
  name: Name,
  put: readonly LedgerRows[Name][],
  { rowId, stored = [] }: StoredRows,
): boolean {
  // The page has put them there as they are stored now.
  if (stored.length === 0 && put.every(({ id, optimistic }) => id && !optimistic)) return true;
  const rows = put.map(({ optimistic: _optimistic, ...row }, index) => {
    const id = row.id ?? (index === 0 ? rowId : undefined);
    // The server leaves out what a row isn't any more.
    return { ...row, id, ...(stored[index] && { inOpening: undefined, ...stored[index] }) } as LedgerRows[Name];
  });
  const twins = listedTwins(name, put, rows);
  for (const [index, row] of toEntries(name, put).entries()) {
    if (row.id || !rows[index].id) continue;
    // The list keeps its place by it.
    row.id = rows[index].id;
    EventBus.emit('Transaction:OrderIdentityConfirmed', row);
  }
  moveFigures(toEntries(name, replaceRows(name, [...put, ...twins], rows)), toEntries(name, rows));
  return rows.every(({ id }) => id);
}

/** The ledger may have been read since: an entry sent again after a lost answer can stand there already. */
function listedTwins<Name extends LedgerListName>(
  name: Name,
  put: readonly LedgerRows[Name][],
  stored: readonly LedgerRows[Name][],
): LedgerRows[Name][] {
  const newIds = new Set(stored.filter((_row, index) => !put[index].id).map(({ id }) => id));
  newIds.delete(undefined);
  return newIds.size === 0 ? [] : listOf(name).filter((row) => newIds.has(row.id) && !put.includes(row));
}

/** For everybody who draws from the stores: the server needn't be asked. */
function announceShown(name: LedgerListName): void {
  const change = { localOnly: true };
  if (name === 'restEasy') EventBus.emit('RestEasy:Change', change);
  else {
    recountLedgerTotals();
    EventBus.emit('Transaction:SyncCreditPage');
    EventBus.emit('Financial:TotalsUpdated', change);
  }
  EventBus.emit('Financial:SpendingList', change);
}

function announceConfirmed(name: LedgerListName): void {
  const refreshRestEasy = name === 'restEasy';
  if (refreshRestEasy) EventBus.emit('RestEasy:Change');
  else {
    rebuildMerchantIcons();
    EventBus.emit('Transaction:SyncCreditPage');
  }
  EventBus.emit('Financial:TotalsUpdated');
  EventBus.emit('Financial:SpendingList', { refreshRestEasy });
}
