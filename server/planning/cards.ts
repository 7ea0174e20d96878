import type { CardLists } from '#domain/config';
import { isRecord } from '#domain/json';
import { mergeGroups } from '#domain/merge';
import type { Field } from '#server/core/context';
import type { Store } from '#server/core/database';
import { readDocument, writeDocument } from '#server/core/documents';
import { isTextList } from '#server/core/input';
import { Refusal } from '#server/core/refusal';

const LONGEST_NAME = 100;

export const cards: Field = {
  name: 'cards',
  migrations: [],
  routes(routes, { store }) {
    routes.read('GET /api/cards', ({ user }) => ({ cards: readCards(store, user.id) }));

    routes.write('POST /insert/card', ({ user, body }, raise) => {
      writeCards(store, user.id, body.cards, body.before);
      raise('cards');
    });
  },
};

export function readCards(store: Store, userId: number): CardLists {
  return (readDocument(store, userId, 'cards') as CardLists | undefined) ?? { CREDIT: [], DEBIT: [] };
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
  writeDocument(store, userId, 'cards', lists);
  return lists;
}

function parseCards(value: unknown): CardLists {
  if (!isRecord(value) || !isTextList(value.CREDIT) || !isTextList(value.DEBIT)) throw new Refusal('The cards could not be read.');
  return { CREDIT: value.CREDIT.map((name) => name.trim()), DEBIT: value.DEBIT.map((name) => name.trim()) };
}
