import type { FastifyReply } from 'fastify';
import { html, type Markup } from '#domain/markup';
import { sendPage } from './page';

/** For an address that was never given out. */
export function sendNoQuestion(reply: FastifyReply): FastifyReply {
  return sendPage(reply.code(404), 'Nothing here', html`<h1>This page has no question for you</h1><p>Start again from Lumeto.</p>`);
}

export function sendGranted(reply: FastifyReply, logo: Markup | null, news: string): FastifyReply {
  return sendPage(
    reply,
    'Access granted',
    html`${logo}<h1>${news}</h1><p>You can close this page and return to Lumeto.</p>
<form method="post"><div class="buttons"><button name="answer" value="end">End access now</button></div></form>`,
  );
}

export function sendNoAccess(reply: FastifyReply, logo: Markup | null, name: string, why = 'You can close this page.'): FastifyReply {
  return sendPage(reply, 'No access', html`${logo}<h1>Lumeto has no access to ${name}</h1><p>${why}</p>`);
}

export const answerButtons = html`<div class="buttons"><button name="answer" value="decline">Decline</button><button class="primary" name="answer" value="approve">Approve</button></div>`;
