import type { FastifyReply } from 'fastify';
import { html } from '#domain/markup';

/** A plain sign in a firm's own tint, in the place of a logo. */
export function sendSign(reply: FastifyReply, name: string): FastifyReply {
  const hue = [...name].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 360, 7);
  return reply.headers({ 'content-type': 'image/svg+xml', 'cache-control': 'max-age=86400' }).send(
    html`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><rect width="64" height="64" fill="hsl(${hue} 42% 38%)"/>
<text x="32" y="43" fill="#fff" font-family="Inter, system-ui, sans-serif" font-size="31" font-weight="600" text-anchor="middle">${name.charAt(0).toUpperCase()}</text></svg>`
      .text,
  );
}
