import type { FastifyInstance, FastifyReply } from 'fastify';
import { html } from '#domain/markup';
import { acceptForms, formOf, sendPage } from '#server/consent/page';
import { BankReadError } from '../aggregator';
import type { EnableBanking } from './enableBanking';

const style = html`<style>
  ol { list-style: none; counter-reset: step; margin: 32px 0 0; padding: 0 }
  li { counter-increment: step; border-top: 1px solid var(--line); padding: 24px 0 }
  h2 { font-size: 16px; line-height: 24px; font-weight: 500; margin: 0 0 12px }
  h2::before { content: counter(step) '. '; color: var(--muted) }
  li a { display: block; border-radius: 9px; font-weight: 600; line-height: 40px; text-align: center; text-decoration: none;
         background: var(--text); color: var(--back) }
  li a:hover { opacity: .85 }
  li .buttons { margin: 0 }
  input { flex: 1; width: auto; min-width: 0; height: 40px; border: 1px solid var(--line); border-radius: 9px; padding: 0 12px; font: inherit;
          background: none; color: var(--text) }
  input + button { flex: none; padding: 0 24px }
  [role=alert] { color: var(--text) }
</style>`;

interface Address {
  Params: { id: string };
}

/** Leads to the bank, and takes the address where the user's browser ends there. */
export function linkPage(server: FastifyInstance, banks: EnableBanking, settle: (consentId: string) => Promise<void>): void {
  server.register(async (pages) => {
    acceptForms(pages);
    pages.get<Address>('/consent/link/:id', (request, reply) => show(reply, banks, request.params.id));
    pages.post<Address>('/consent/link/:id', async (request, reply) => {
      const { id } = request.params;
      const address = formOf(request).get('address') ?? '';
      const trouble = await banks.answer(id, address);
      if (trouble) return show(reply, banks, id, trouble);
      settle(id).catch((error: unknown) => console.error('A bank’s answer is looked at again:', error));
      // A browser keeps what was sent for the page that it shows: of the address nothing stays.
      return reply.redirect(`/consent/link/${encodeURIComponent(id)}`, 303);
    });
  });
}

async function show(reply: FastifyReply, banks: EnableBanking, id: string, trouble = ''): Promise<FastifyReply> {
  const question = banks.question(id);
  if (!question)
    return sendPage(
      reply.code(404),
      'Too late',
      html`<h1>This page is out of date</h1><p>It holds for a day, or until you cancel. Start again from Lumeto.</p>`,
    );
  const { bank, isLinked } = question;
  if (isLinked) return sendPage(reply, 'Linked', html`<h1>${bank} is linked</h1><p>You can close this page and return to Lumeto.</p>`);
  const page = await banks.findBankPage(id).catch((error: unknown) => {
    if (error instanceof BankReadError) return error;
    throw error;
  });
  if (page instanceof BankReadError)
    return sendPage(
      reply,
      `Link ${bank}`,
      html`<h1>Link ${bank}</h1><p role="alert">${page.message}</p><form class="buttons"><button>Try again</button></form>`,
    );
  return sendPage(
    reply,
    `Link ${bank}`,
    html`${style}<h1>Link ${bank}</h1>
<p>Lumeto will read balances and payments. It can never move money.</p>
<ol>
<li><h2>Say yes at your bank</h2>
<a href="${page.url}" target="_blank" rel="noreferrer">Open ${bank}</a></li>
<li><h2>Come back with the address</h2>
<p id="what">Your browser then ends at “${page.returnsTo}”, and may say that it can’t open it. That is fine: copy the whole address from its top, and paste it here.</p>
${trouble ? html`<p role="alert" id="trouble">${trouble}</p>` : null}
<form method="post" class="buttons">
<input type="text" name="address" aria-label="Address" aria-describedby="what trouble" placeholder="${page.returnsTo}?…" required autocomplete="off" spellcheck="false"${trouble ? ' autofocus' : ''}><button>Done</button>
</form></li>
</ol>`,
  );
}
