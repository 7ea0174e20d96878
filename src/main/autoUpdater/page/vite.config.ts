/*
 * Builds the update page with relative paths, and puts a content policy in place of the
 * placeholder in its HTML. Beyond itself, the page may connect only to `apiOrigin`.
 */
import { defineConfig } from 'vite';
import { apiOrigin } from '../../../settings.ts';

const policy = `default-src 'self'; style-src 'self' 'unsafe-inline'; connect-src 'self' ${apiOrigin}`;

export default defineConfig({
  root: import.meta.dirname,
  base: './',
  logLevel: 'warn',
  publicDir: false,
  build: { target: 'chrome120', assetsInlineLimit: 0, emptyOutDir: true, modulePreload: { polyfill: false } },
  plugins: [{ name: 'page-policy', transformIndexHtml: (html) => html.replace('%CONTENT_SECURITY_POLICY%', policy) }],
});
