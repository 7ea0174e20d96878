import type { FastifyInstance, FastifyReply } from 'fastify';
import { acceptForms, escapeText, formOf, sendPage } from '#server/consent/page';
import { sendSign } from '#server/consent/sign';
import { brokerages, type BrokerageSandbox } from './sandbox';

interface Address {
  Params: { id: string };
}

/** The connection portal; its address is the proof, for nobody can guess one. */
export function portalRoutes(server: FastifyInstance, sandbox: BrokerageSandbox, settle: (portalId: string) => Promise<void>): void {
  server.register(async (pages) => {
    acceptForms(pages);

    pages.get<Address>('/consent/brokerages/:id', (request, reply) => showPortal(reply, sandbox, request.params.id));

    pages.post<Address>('/consent/brokerages/:id', async (request, reply) => {
      const { id } = request.params;
      const form = formOf(request);
      const chosen = brokerages.find(({ slug }) => slug === (sandbox.question(id)?.slug ?? form.get('brokerage')));
      if (form.get('answer') === 'approve' && chosen) sandbox.grant(id, chosen.slug, form.has('lastYearOnly'));
      if (form.get('answer') === 'decline') await sandbox.endAccess(id);
      await settle(id);
      return showPortal(reply, sandbox, id);
    });
  });

  server.get<{ Params: { slug: string } }>('/brokerages/:slug.png', (request, reply) => {
    const brokerage = brokerages.find(({ slug }) => slug === request.params.slug);
    return brokerage ? sendSign(reply, brokerage.name) : reply.code(404).send({ success: false, message: 'Not found' });
  });
}

function showPortal(reply: FastifyReply, sandbox: BrokerageSandbox, id: string): FastifyReply {
  const portal = sandbox.question(id);
  if (!portal)
    return sendPage(reply.code(404), 'Nothing here', '<h1>This page has no question for you</h1><p>Start again from Lumeto.</p>');
  const chosen = brokerages.find(({ slug }) => slug === portal.slug);
  const name = escapeText(chosen?.name ?? 'your brokerage');
  const logo = chosen ? `<img class="logo" src="/brokerages/${chosen.slug}.png" alt="">` : '';
  if (portal.state === 'granted')
    return sendPage(
      reply,
      'Access granted',
      `${logo}<h1>${name} is connected</h1><p>You can close this page and return to Lumeto.</p>
<form method="post"><div class="buttons"><button name="answer" value="decline">End access now</button></div></form>`,
    );
  if (portal.state !== 'open')
    return sendPage(reply, 'No access', `${logo}<h1>Lumeto has no access to ${name}</h1><p>You can close this page.</p>`);
  const choice = brokerages.map(
    (brokerage, index) =>
      `<label><input type="radio" name="brokerage" value="${brokerage.slug}"${index === 0 ? ' checked' : ''}>${escapeText(brokerage.name)}</label>`,
  );
  return sendPage(
    reply,
    'Connect a brokerage · Lumeto',
    `${logo}<h1>Let Lumeto read ${chosen ? `your ${name} account` : 'a brokerage account'}?</h1>
<p>Lumeto sees holdings, cash and activity. It can never trade or move money.</p>
<form method="post">
${chosen ? '' : `<fieldset><legend>Brokerage</legend>${choice.join('')}</fieldset>`}
<fieldset><legend>History</legend><label><input type="checkbox" name="lastYearOnly">Share the last year only</label></fieldset>
<div class="buttons"><button name="answer" value="decline">Decline</button><button class="primary" name="answer" value="approve">Approve</button></div>
</form>`,
  );
}
