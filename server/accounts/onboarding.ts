import { isRegion } from '#domain/currencies';
import { isSame } from '#domain/merge';
import type { Pence } from '#domain/money';
import { recordActivity } from '#server/activity/activityLog';
import { configureCard } from '#server/banks/accounts';
import { adoptCurrency } from '#server/brokerage/accountCurrency';
import { firstConfig, readConfig } from '#server/config/config';
import type { Field, ServerContext } from '#server/core/context';
import { writeDocument } from '#server/core/documents';
import { recordOf, textOf } from '#server/core/input';
import { Refusal } from '#server/core/refusal';
import { readCards, writeCards } from '#server/ledger/cards';
import { addOpeningBalance, openingBalance } from '#server/ledger/opening';
import { loginPayload } from './loginPayload';
import { findUser, type User } from './users';

const SET_UP_ELSEWHERE =
  'This account was set up on another device meanwhile, with the answers given there. Change them in the settings; the opening balance is in your ledger.';

/** The first set-up of an account, and what a user has seen of the introduction. */
export const onboarding: Field = {
  name: 'onboarding',
  migrations: [],
  routes(routes, context) {
    const { store, changes } = context;

    routes.task('POST /onboarded', async ({ user: session, body }) => {
      const { hasOnboarded } = findUser(context, session) as User;
      // After a lost answer the client sends the same again.
      if (!hasOnboarded)
        changes.commit(session.id, (raise) => {
          setUp(context, session.id, body);
          raise('config', 'cards', 'transactions', 'restEasy', 'bankSync', 'portfolio');
        });
      const isOthers = hasOnboarded && !isStored(context, session.id, body);
      return { ...loginPayload(context, findUser(context, session) as User, session), ...(isOthers && { message: SET_UP_ELSEWHERE }) };
    });

    routes.write('POST /intro/seen', ({ user }) => {
      store.prepare('UPDATE users SET has_seen_intro = 1 WHERE id = ?').run(user.id);
    });
  },
};

/** After a lost answer the same set-up comes again; another one comes from another device, and counts for nothing. */
function isStored({ store }: ServerContext, userId: number, { region, baseline, cards }: Record<string, unknown>): boolean {
  const stored = { region: readConfig(store, userId).region, baseline: openingBalance(store, userId), cards: readCards(store, userId) };
  return isSame(stored, { region, baseline: parseBalance(baseline), cards });
}

function setUp(context: ServerContext, userId: number, body: Record<string, unknown>): void {
  const { store } = context;
  try {
    const region = parseRegion(body.region);
    const baseline = parseBalance(body.baseline);
    const reserve = parseBalance(body.reserve);
    if (reserve < 0 || reserve > Math.max(baseline, 0))
      throw new Refusal('The emergency fund is a part of your baseline and cannot be higher.');
    writeDocument(store, userId, 'config', firstConfig(region));
    adoptCurrency(store, userId);
    writeCards(store, userId, body.cards);
    addOpeningBalance(context, userId, { baseline, reserve });
    for (const { accountId, card } of Array.isArray(body.bankMappings) ? body.bankMappings.map(recordOf) : [])
      configureCard(store, userId, textOf(accountId), textOf(card));
    store.prepare('UPDATE users SET has_onboarded = 1 WHERE id = ?').run(userId);
    recordActivity(context, userId, {
      title: 'Added income: Baseline',
      summary: 'Opening balance',
      amount: baseline,
      entityType: 'income',
      operation: 'created',
    });
  } catch (error) {
    if (error instanceof Refusal) throw new Refusal(error.message, { code: 'ONBOARDING_SETUP_REJECTED' });
    throw error;
  }
}

function parseRegion(value: unknown): string {
  if (!isRegion(value)) throw new Refusal('Choose your home region from the list.');
  return value;
}

/** Texts with exactly two decimals: no balance passes through a rounded number. */
function parseBalance(value: unknown): Pence {
  const text = textOf(value);
  if (!/^-?\d{1,10}\.\d{2}$/.test(text)) throw new Refusal('Enter your balances as amounts of money.');
  return Number(text.replace('.', ''));
}
