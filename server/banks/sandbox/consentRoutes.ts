import type { FastifyInstance, FastifyReply } from 'fastify';
import { institutions } from '#domain/institutions';
import { acceptForms, escapeText, formOf, sendPage } from '#server/consent/page';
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
      if (answer.get('answer') === 'decline') await sandbox.endConsent(id);
      await settle(id);
      return showQuestion(reply, sandbox, id, isApproved && chosen.length === 0 ? 'Choose at least one account, or decline.' : '');
    });
  });

  server.get('/ais/:file', (request, reply) => sendLogo(reply, request.url));
  server.get('/gc-prd-institution_icons-production/*', (request, reply) => sendLogo(reply, request.url));
}

function showQuestion(reply: FastifyReply, sandbox: BankSandbox, id: string, notice = ''): FastifyReply {
  const question = sandbox.question(id);
  if (!question)
    return sendPage(reply.code(404), 'Nothing here', '<h1>This page has no question for you</h1><p>Start again from Lumeto.</p>');
  const bank = escapeText(question.institution);
  const logo = `<img class="logo" src="${question.logo}" alt="">`;
  if (question.state === 'refused' || question.state === 'ended')
    return sendPage(reply, 'No access', `${logo}<h1>Lumeto has no access to ${bank}</h1><p>You can close this page.</p>`);
  if (question.state === 'granted')
    return sendPage(
      reply,
      'Access granted',
      `${logo}<h1>${bank} is linked</h1><p>You can close this page and return to Lumeto.</p>
<form method="post"><div class="buttons"><button name="answer" value="decline">End access now</button></div></form>`,
    );
  const accounts = question.accounts.map(
    ({ id: account, name }, index) =>
      `<label><input type="checkbox" name="account" value="${account}"${index === 0 ? ' checked' : ''}>${name}<span>•••• ${lastDigits(account)}</span></label>`,
  );
  return sendPage(
    reply,
    `${question.institution} · Lumeto`,
    `${logo}<h1>Share your ${bank} accounts with Lumeto?</h1>
<p>Lumeto can read balances and transactions for 90 days. It can never move money.</p>
<form method="post">
<fieldset><legend>Accounts</legend>${accounts.join('')}</fieldset>
${notice && `<p role="alert">${notice}</p>`}
<div class="buttons"><button name="answer" value="decline">Decline</button><button class="primary" name="answer" value="approve">Approve</button></div>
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
