import type { FastifyReply } from 'fastify';
import { html } from '#domain/markup';
import { letterShapes } from './letterShapes';

interface SignColours {
  colour: string;
  letterColour: string;
}

/** A plain sign with the name's first letter, in the place of a logo. Without colours it takes a tint of its own. */
export function sendSign(reply: FastifyReply, name: string, colours: SignColours = tintOf(name)): FastifyReply {
  const letter = Array.from(name.trim())[0]?.toUpperCase() ?? '';
  const plainLetter = letter.normalize('NFD').charAt(0);
  const sign = Object.hasOwn(letterShapes, plainLetter)
    ? html`<path fill="${colours.letterColour}" d="${letterShapes[plainLetter]}"/>`
    : html`<text x="32" y="42" fill="${colours.letterColour}" font-family="system-ui, sans-serif" font-size="27" font-weight="600" text-anchor="middle">${letter}</text>`;
  return reply
    .headers({ 'content-type': 'image/svg+xml', 'cache-control': 'max-age=86400' })
    .send(
      html`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><rect width="64" height="64" fill="${colours.colour}"/>${sign}</svg>`
        .text,
    );
}

function tintOf(name: string): SignColours {
  const hue = [...name].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 360, 7);
  return { colour: `hsl(${hue} 42% 38%)`, letterColour: '#fff' };
}
