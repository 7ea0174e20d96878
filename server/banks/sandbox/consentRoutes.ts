import type { FastifyInstance, FastifyReply } from 'fastify';
import { institutions } from '#domain/institutions';
import { html } from '#domain/markup';
import { answerButtons, sendGranted, sendNoAccess, sendNoQuestion } from '#server/consent/answers';
import { acceptForms, formOf, sendPage } from '#server/consent/page';
import { practiceNote } from '#server/consent/realServices';
import { sendSign } from '#server/consent/sign';
import type { BankSandbox } from './sandbox';

interface Address {
  Params: { id: string };
}

/** The pages where a customer answers their bank. The address is the proof: nobody can guess one. */
export function consentRoutes(server: FastifyInstance, sandbox: BankSandbox, settle: (consentId: string) => Promise<void>): void {
  server.register(async (pages) => {
    acceptForms(pages);

    pages.get<Address>('/consent/banks/:id', (request, reply) => showQuestion(reply, sandbox, request.params.id));

    pages.post<Address>('/consent/banks/:id', async (request, reply) => {
      const { id } = request.params;
      const question = sandbox.question(id);
      const answer = formOf(request);
      const chosen = question?.accounts.filter((account) => answer.getAll('account').includes(account.id)) ?? [];
      const isApproved = answer.get('answer') === 'approve';
      if (isApproved && chosen.length > 0) sandbox.grant(id, chosen);
      if (answer.get('answer') === 'decline') sandbox.decline(id);
      if (answer.get('answer') === 'end') await sandbox.endConsent(id);
      await settle(id);
      return showQuestion(reply, sandbox, id, isApproved && chosen.length === 0 ? 'Choose at least one account, or decline.' : '');
    });
  });

  server.get('/ais/:file', (request, reply) => sendLogo(reply, request.url));
  server.get('/gc-prd-institution_icons-production/*', (request, reply) => sendLogo(reply, request.url));
}

function showQuestion(reply: FastifyReply, sandbox: BankSandbox, id: string, notice = ''): FastifyReply {
  const question = sandbox.question(id);
  if (!question) return sendNoQuestion(reply);
  const { institution, state } = question;
  const logo = question.logo ? html`<img class="logo" src="${question.logo}" alt="">` : null;
  if (state === 'ended')
    return sendNoAccess(reply, logo, institution, 'Access has ended, or the question has run out. Start again from Lumeto to link it.');
  if (state === 'refused') return sendNoAccess(reply, logo, institution);
  if (state === 'granted') return sendGranted(reply, logo, `${institution} is linked`);
  const accounts = question.accounts.map(
    ({ id: account, name }) =>
      html`<label><input type="checkbox" name="account" value="${account}"${question.sharedIds.includes(account) ? ' checked' : ''}>${name}<span>•••• ${lastDigits(account)}</span></label>`,
  );
  return sendPage(
    reply,
    `${institution} · Lumeto`,
    html`${logo}<h1>Share your ${institution} accounts with Lumeto?</h1>
${question.isPractice ? practiceNote('bank', 'all payments from here are made up, and will stand in your ledger. Savings that you add to Rava Devi count as paid from your main account until you disconnect the bank') : null}
<p>Lumeto can read balances and transactions for 90 days. It can never move money.</p>
<form method="post">
<fieldset><legend>Accounts</legend>${accounts}</fieldset>
${notice ? html`<p role="alert">${notice}</p>` : null}
${answerButtons}
</form>`,
  );
}

function lastDigits(account: string): string {
  return String(parseInt(account.slice(-6), 16) % 10_000).padStart(4, '0');
}

function sendLogo(reply: FastifyReply, url: string): FastifyReply {
  const bank = institutions.find(({ logo }) => logo === url);
  return bank ? sendSign(reply, bank.name) : reply.code(404).send({ success: false, message: 'Not found' });
}
