import type { FastifyInstance } from 'fastify';
import { dayOf, formatIsoDay } from '#domain/dates';
import { html, type Markup } from '#domain/markup';
import { fromPence } from '#domain/money';
import { acceptForms, formOf, sendPage } from '#server/consent/page';
import type { ServerContext } from '#server/core/context';
import { announceStage, stagePath, stageStyle } from '#server/consent/stage';
import { stagePayment, turn, turns, type Turn } from './stagedPayments';
import type { Mood, SandboxWhims, StagedPayment } from './whims';

const moods: Record<Mood, string> = {
  well: 'Answers',
  limited: 'Has answered too often',
  unavailable: 'Is being maintained',
  ended: 'Ends access during the next sync',
};

interface LinkedAccount {
  id: string;
  name: string;
}

/** A page on which a developer tells the made-up banks what to do. Every answer is followed by a sync. */
export function stageRoutes(server: FastifyInstance, context: ServerContext, whims: SandboxWhims, look: () => Promise<void>): void {
  const path = stagePath(context, 'banks');
  announceStage(context, path, 'banks');
  const readAccounts = () =>
    context.store
      .prepare("SELECT source_id AS id, institution_name || ': ' || name AS name FROM bank_accounts ORDER BY rowid")
      .all() as LinkedAccount[];

  server.register(async (pages) => {
    acceptForms(pages);

    pages.get(path, (_request, reply) =>
      sendPage(
        reply,
        'Banks on stage · Lumeto',
        html`${stageStyle}<h1>Banks on stage</h1>
<p>The banks’ calendar says ${formatIsoDay(dayOf(whims.now()))}. Whatever you do here, Lumeto syncs right after it.</p>
<form method="post"><div class="buttons">
<button name="days" value="1">Let a day pass</button><button name="days" value="7">Let a week pass</button><button name="days" value="0">Sync now</button>
</div></form>
${readAccounts().map((account) => accountMarkup(account, whims))}`,
      ),
    );

    pages.post(path, async (request, reply) => {
      perform(formOf(request), whims);
      context.store.prepare("UPDATE bank_accounts SET next_sync_at = '' WHERE next_sync_at IS NOT NULL").run();
      await look();
      return reply.redirect(path, 303);
    });
  });
}

function perform(form: URLSearchParams, whims: SandboxWhims): void {
  const account = form.get('account') ?? '';
  const [mood, how] = [form.get('mood') as Mood | null, form.get('turn') as Turn | null];
  const { idRound, payments } = whims.read(account);
  if (form.has('days')) whims.passDays(Number(form.get('days')) || 0);
  else if (form.has('newIds')) whims.change(account, { idRound: idRound + 1 });
  else if (mood && Object.hasOwn(moods, mood)) whims.change(account, { mood });
  else if (how && Object.hasOwn(turns, how))
    whims.change(account, {
      payments: payments.flatMap((payment) => (payment.id === form.get('payment') ? turn(payment, how) : [payment])),
    });
  else if (Number(form.get('amount'))) {
    const said = {
      counterparty: form.get('counterparty') || 'CORNER SHOP',
      amount: Number(form.get('amount')),
      isPending: form.has('isPending'),
    };
    whims.change(account, { payments: [...payments, stagePayment(whims.now(), said)] });
  }
}

function accountMarkup({ id, name }: LinkedAccount, whims: SandboxWhims): Markup {
  const { mood, payments } = whims.read(id);
  const account = html`<input type="hidden" name="account" value="${id}">`;
  return html`<section><h2>${name}</h2>
<form method="post">${account}<div class="buttons">
<select name="mood" aria-label="The bank">${Object.entries(moods).map(([value, words]) => html`<option value="${value}"${value === mood ? ' selected' : ''}>${words}</option>`)}</select>
<button>Set</button><button name="newIds" value="1">New ids for all payments</button></div></form>
<form method="post">${account}<div class="buttons">
<input type="text" name="counterparty" placeholder="CORNER SHOP" aria-label="Who is paid, or pays">
<input type="number" name="amount" step="0.01" value="-8.50" aria-label="Amount" required>
<label><input type="checkbox" name="isPending" checked>Pending</label><button>Pay</button></div></form>
${payments.map((payment) => paymentMarkup(payment, account))}</section>`;
}

function paymentMarkup({ id, counterparty, amount, status, bookedOn }: StagedPayment, account: Markup): Markup {
  return html`<form method="post">${account}<input type="hidden" name="payment" value="${id}">
<p>${counterparty} ${fromPence(amount).toFixed(2)}, ${status} on ${formatIsoDay(bookedOn)}</p>
<div class="buttons">${Object.entries(turns).map(([value, words]) => html`<button name="turn" value="${value}">${words}</button>`)}</div></form>`;
}
