import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { html, type Markup } from '#domain/markup';
import type { Field } from '#server/core/context';

const FONT = '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2';

const style = html`
  @font-face { font-family: 'Inter Variable'; src: url(/consent/inter.woff2) format('woff2'); font-weight: 100 900; font-display: swap }
  :root { color-scheme: light dark; --back: #fff; --text: #1a1c1e; --muted: #606872; --line: rgb(37 43 51 / .1); --soft: rgb(37 43 51 / .06); --blue: #2169b5 }
  @media (prefers-color-scheme: dark) {
    :root { --back: #000; --text: #fff; --muted: #8f9393; --line: rgb(241 238 243 / .1); --soft: rgb(241 238 243 / .08); --blue: #3d9eff }
  }
  * { box-sizing: border-box }
  body { margin: 0; min-height: 100vh; display: grid; place-items: center; padding: 24px; background: var(--back); color: var(--text);
         font: 400 14px/20px 'Inter Variable', Inter, system-ui, sans-serif }
  main { width: 100%; max-width: 380px }
  p.brand { color: var(--text); font-size: 12px; font-weight: 600; letter-spacing: .35em; margin: 0 0 48px }
  .logo { width: 40px; height: 40px; border-radius: 9px; display: block; margin-bottom: 16px }
  h1 { font-size: 24px; line-height: 30px; font-weight: 500; letter-spacing: -.02em; margin: 0 0 8px; text-wrap: balance }
  p { margin: 0 0 16px; color: var(--muted) }
  fieldset { border: 0; margin: 24px 0 8px; padding: 0 }
  legend { padding: 0; font-size: 12px; color: var(--muted); margin-bottom: 4px }
  label { display: flex; align-items: center; gap: 12px; padding: 12px 0; border-top: 1px solid var(--line) }
  label span { margin-left: auto; color: var(--muted); font-variant-numeric: tabular-nums }
  input { width: 16px; height: 16px; margin: 0; accent-color: var(--blue) }
  .buttons { display: flex; gap: 8px; margin-top: 24px }
  button { flex: 1; height: 40px; border: 0; border-radius: 9px; font: inherit; font-weight: 600; cursor: pointer;
           background: var(--soft); color: var(--text); transition: opacity .12s }
  button.primary { background: var(--text); color: var(--back) }
  button:hover { opacity: .85 }
  :focus-visible { outline: 1.5px solid var(--blue); outline-offset: 2px }
  @media (prefers-reduced-motion: reduce) { button { transition: none } }
`;

/** A page of its own in the user's browser: one question or one answer, no scripts. */
export function sendPage(reply: FastifyReply, title: string, body: Markup): FastifyReply {
  return reply
    .headers({
      'content-type': 'text/html; charset=utf-8',
      'content-security-policy':
        "default-src 'none'; style-src 'unsafe-inline'; img-src 'self'; font-src 'self'; form-action 'self'; frame-ancestors 'none'; base-uri 'none'",
      'referrer-policy': 'no-referrer',
      'cache-control': 'no-store',
    })
    .send(
      html`<!doctype html>
<html lang="en-GB">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>${style}</style>
<main>
<p class="brand">LUMETO</p>
${body}
</main>
</html>`.text,
    );
}

/** Lets the routes of a scope take what a page's form sends. */
export function acceptForms(scope: FastifyInstance): void {
  scope.addContentTypeParser<string>('application/x-www-form-urlencoded', { parseAs: 'string' }, (_request, body, done) =>
    done(null, new URLSearchParams(body)),
  );
}

export function formOf(request: FastifyRequest): URLSearchParams {
  return request.body instanceof URLSearchParams ? request.body : new URLSearchParams();
}

/** What the pages need beside their own text. */
export const consentPages: Field = {
  name: 'consentPages',
  migrations: [],
  routes({ server }) {
    server.get('/consent/inter.woff2', async (_request, reply) => {
      const font = await readFile(createRequire(import.meta.url).resolve(FONT));
      return reply.headers({ 'content-type': 'font/woff2', 'cache-control': 'max-age=86400' }).send(font);
    });
  },
};
