import type { FastifyInstance, FastifyReply } from 'fastify';
import { html } from '#domain/markup';
import { answerButtons, sendGranted, sendNoAccess, sendNoQuestion } from '#server/consent/answers';
import { acceptForms, formOf, sendPage } from '#server/consent/page';
import { practiceNote } from '#server/consent/realServices';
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
      if (form.get('answer') === 'decline') sandbox.decline(id);
      if (form.get('answer') === 'end') await sandbox.endAccess(id);
      await settle(id);
      return showPortal(reply, sandbox, id);
    });
  });
}

async function showPortal(reply: FastifyReply, sandbox: BrokerageSandbox, id: string): Promise<FastifyReply> {
  const portal = sandbox.question(id);
  if (!portal) return sendNoQuestion(reply);
  const chosen = brokerages.find(({ slug }) => slug === portal.slug);
  const name = chosen?.name ?? 'your brokerage';
  const logo = chosen ? html`<img class="logo" src="/brokerages/${chosen.slug}.png" alt="">` : null;
  if (portal.state === 'granted') return sendGranted(reply, logo, `${name} is connected`);
  if (portal.state === 'ended')
    return sendNoAccess(reply, logo, name, 'Access has ended, or the question has run out. Start again from Lumeto to connect it.');
  if (portal.state !== 'open') return sendNoAccess(reply, logo, name);
  const choice = (await sandbox.brokerages()).map(
    (brokerage, index) =>
      html`<label><input type="radio" name="brokerage" value="${brokerage.slug}"${index === 0 ? ' checked' : ''}>${brokerage.name}</label>`,
  );
  return sendPage(
    reply,
    'Connect a brokerage · Lumeto',
    html`${logo}<h1>Let Lumeto read ${chosen ? `your ${name} account` : 'a brokerage account'}?</h1>
<p>Lumeto sees holdings, cash and activity. It can never trade or move money.</p>
${sandbox.isForPractice ? practiceNote('brokerage', 'its shares and cash are made up, and count as paid from your main account until you disconnect the brokerage') : null}
<form method="post">
${chosen ? null : html`<fieldset><legend>Brokerage</legend>${choice}</fieldset>`}
<fieldset><legend>History</legend><label><input type="checkbox" name="lastYearOnly">Share the last year only</label></fieldset>
${answerButtons}
</form>`,
  );
}
