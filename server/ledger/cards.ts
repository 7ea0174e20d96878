import type { CardLists } from '#domain/config';
import { isRecord } from '#domain/json';
import { mergeGroups } from '#domain/merge';
import { recordActivity } from '#server/activity/activityLog';
import type { Field, ServerContext } from '#server/core/context';
import type { Store } from '#server/core/database';
import { readDocument, writeDocument } from '#server/core/documents';
import { isTextList } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { paysFromFund } from './fundUse';

const LONGEST_NAME = 100;

export const cards: Field = {
  name: 'cards',
  migrations: [],
  routes(routes, context) {
    const { store } = context;
    routes.read('GET /api/cards', ({ user }) => ({ cards: readCards(store, user.id) }));

    routes.write('POST /insert/card', ({ user, body }, raise) => {
      const before = readCards(store, user.id);
      const after = writeCards(store, user.id, body.cards, body.before);
      const newCredit = after.CREDIT.filter((name) => !before.CREDIT.includes(name));
      if (newCredit.some((name) => paysFromFund(store, user.id, name)))
        throw new Refusal(
          'Cards used by sinking fund spending must stay as debit cards. Clear the sinking fund from those transactions before moving the card to credit.',
        );
      recordChanges(context, user.id, before, after);
      raise('cards');
    });
  },
};

export function readCards(store: Store, userId: number): CardLists {
  return (readDocument(store, userId, 'cards') as CardLists | undefined) ?? { CREDIT: [], DEBIT: [] };
}

/** Credit cards that have left both lists: what was owed there counts as paid. */
export function readFormerCredit(store: Store, userId: number): string[] {
  return (readDocument(store, userId, 'formerCredit') as string[] | undefined) ?? [];
}

/** Replaces both lists, or changes in them what differs from `known`. Ledger rows keep the names they have. */
export function writeCards(store: Store, userId: number, value: unknown, known?: unknown): CardLists {
  const sent = parseCards(value);
  const lists = known === undefined ? sent : mergeGroups({ ...parseCards(known) }, { ...sent }, { ...readCards(store, userId) });
  const names = [...lists.CREDIT, ...lists.DEBIT];
  if (names.some((name) => name === '' || name.length > LONGEST_NAME))
    throw new Refusal('Every card needs a name of up to 100 characters.');
  if (new Set(names.map((name) => name.toLowerCase())).size < names.length)
    throw new Refusal('Card names must be unique so Lumeto can keep transaction filters clear.');
  if (lists.DEBIT.length === 0) throw new Refusal('Keep at least one debit card.');
  const credit = new Set([...readFormerCredit(store, userId), ...readCards(store, userId).CREDIT]);
  writeDocument(
    store,
    userId,
    'formerCredit',
    [...credit].filter((name) => !names.includes(name)),
  );
  writeDocument(store, userId, 'cards', lists);
  return lists;
}

/** What was bought with a card counts as debt or as paid, so that its kind moves the user's figures. */
function recordChanges(context: ServerContext, userId: number, before: CardLists, after: CardLists): void {
  const kindIn = ({ CREDIT, DEBIT }: CardLists, name: string) => (CREDIT.includes(name) ? 'credit' : DEBIT.includes(name) ? 'debit' : '');
  for (const name of new Set([before, after].flatMap(({ CREDIT, DEBIT }) => [...CREDIT, ...DEBIT]))) {
    const [was, is] = [kindIn(before, name), kindIn(after, name)];
    if (was === is) continue;
    const [verb, operation] = !was
      ? (['Added', 'created'] as const)
      : !is
        ? (['Deleted', 'deleted'] as const)
        : (['Edited', 'updated'] as const);
    const summary = was && is ? `Was a ${was} card` : '';
    recordActivity(context, userId, { title: `${verb} ${is || was} card: ${name}`, summary, amount: null, entityType: 'card', operation });
  }
}

function parseCards(value: unknown): CardLists {
  if (!isRecord(value) || !isTextList(value.CREDIT) || !isTextList(value.DEBIT)) throw new Refusal('The cards could not be read.');
  return { CREDIT: value.CREDIT.map((name) => name.trim()), DEBIT: value.DEBIT.map((name) => name.trim()) };
}
