import { html } from '#domain/markup';
import { sendPage } from '#server/consent/page';
import type { Field } from '#server/core/context';
import { settings } from '#settings';

const paragraphs = [
  'Lumeto helps you keep track of your own money. It gives no financial, tax or legal advice, and it never moves money.',
  'The server that comes with the application keeps your account and everything you enter in a folder on this computer. You are responsible for its safety and for copies of it.',
  'Links to banks and brokerages are read-only. You can end them at any time, here or with the provider.',
  'Figures rest on what you enter and on what your providers report. Check them before you rely on them.',
  'You can delete your account at any time in the settings. This removes your data from the server.',
];

/** The terms of the server that comes with the application; a deployment has a website of its own. */
export const termsPage: Field = {
  name: 'termsPage',
  migrations: [],
  routes({ server }) {
    server.get('/legal/terms-and-conditions', (_request, reply) =>
      sendPage(reply, `Terms · ${settings.appName}`, html`<h1>Terms</h1>${paragraphs.map((text) => html`<p>${text}</p>`)}`),
    );
  },
};
