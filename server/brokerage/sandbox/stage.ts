import type { FastifyInstance } from 'fastify';
import { html, type Markup } from '#domain/markup';
import { fromPence, toPence } from '#domain/money';
import { acceptForms, formOf, sendPage } from '#server/consent/page';
import { announceStage, stagePath, stageStyle } from '#server/consent/stage';
import type { ServerContext } from '#server/core/context';
import type { GrantedAccount } from '../aggregator';
import { investedIn } from '../portfolio';
import type { BrokerageSandbox } from './sandbox';
import { events, happen, type StagedEvent } from './staging';

/** A page on which a developer tells the made-up brokerages what happens. Lumeto reads them right after it. */
export function stageRoutes(server: FastifyInstance, context: ServerContext, sandbox: BrokerageSandbox, read: () => Promise<void>): void {
  const path = stagePath(context, 'brokerages');
  announceStage(context, path, 'brokerages');

  server.register(async (pages) => {
    acceptForms(pages);

    pages.get(path, (_request, reply) =>
      sendPage(
        reply,
        'Brokerages on stage · Lumeto',
        html`${stageStyle}<h1>Brokerages on stage</h1>
<p>Whatever happens here, Lumeto reads the accounts right after it.</p>
${readPortals(context).map((portal) => sandbox.accounts(portal).map((account) => accountMarkup(portal, account)))}`,
      ),
    );

    pages.post(path, async (request, reply) => {
      const form = formOf(request);
      const [portal, event] = [form.get('portal') ?? '', form.get('event') as StagedEvent | 'loss' | 'closure' | null];
      const isMeant = ({ id }: GrantedAccount) => id === form.get('account');
      if (event === 'loss') await sandbox.endAccess(portal);
      else if (event === 'closure')
        sandbox.keep(
          portal,
          sandbox.accounts(portal).filter((account) => !isMeant(account)),
        );
      else if (event && Object.hasOwn(events, event)) {
        const pence = toPence(Math.abs(Number(form.get('amount'))) || 0);
        const change = (account: GrantedAccount) => (isMeant(account) ? happen(account, event, pence, context.now()) : account);
        sandbox.keep(portal, sandbox.accounts(portal).map(change));
      }
      await read();
      return reply.redirect(path, 303);
    });
  });
}

function readPortals({ store }: ServerContext): string[] {
  return store.prepare("SELECT id FROM sandbox_portals WHERE state = 'granted' ORDER BY rowid").pluck().all() as string[];
}

function accountMarkup(portal: string, account: GrantedAccount): Markup {
  const { id, label, currency, cashPence } = account;
  const buttons = Object.entries(events).map(([event, words]) => html`<button name="event" value="${event}">${words}</button>`);
  return html`<section><h2>${label}</h2>
<p>${currency} ${fromPence(investedIn(account)).toFixed(2)} invested and in cash, ${fromPence(cashPence).toFixed(2)} of it in cash</p>
<form method="post"><input type="hidden" name="portal" value="${portal}"><input type="hidden" name="account" value="${id}">
<input type="number" name="amount" min="0" step="0.01" value="25" aria-label="Amount" required>
<div class="buttons">${buttons}<button name="event" value="closure">Close the account</button><button name="event" value="loss">End access</button></div></form></section>`;
}
