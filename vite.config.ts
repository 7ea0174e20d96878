import { cpSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { defineConfig, type Plugin } from 'vite';
import { contentSecurityPolicy } from './ui/boot/contentSecurityPolicy.ts';

/** Containers fetch their own page and style when they load, so both ship as they stand. */
function containerResources(): Plugin {
  let root = '.';
  let outDir = 'dist';
  return {
    name: 'container-resources',
    apply: 'build',
    configResolved(config) {
      ({ root } = config);
      outDir = resolve(root, config.build.outDir);
    },
    closeBundle() {
      cpSync(join(root, 'component/containers'), join(outDir, 'component/containers'), {
        recursive: true,
        filter: (source) => !/\.(ts|md)$/.test(source),
      });
    },
  };
}

/** In development too: Vite would write its own script into the first `<header>`, and styles would miss what follows it. */
function plainContainerPages(): Plugin {
  return {
    name: 'plain-container-pages',
    configureServer({ config, middlewares }) {
      middlewares.use((request, response, next) => {
        // What a script imports as text has a question mark, and is Vite's.
        const path = request.url ?? '';
        if (!/^\/component\/containers\/[\w/-]+\.html$/.test(path)) return next();
        readFile(join(config.root, path), 'utf8').then((page) => {
          response.setHeader('content-type', 'text/html; charset=utf-8');
          response.end(page);
        }, next);
      });
    },
  };
}

function pagePolicy(): Plugin {
  return {
    name: 'page-policy',
    transformIndexHtml: (html) => html.replace('%CONTENT_SECURITY_POLICY%', contentSecurityPolicy),
  };
}

export default defineConfig({
  base: './',
  publicDir: 'ui/public',
  build: {
    outDir: 'dist',
    target: 'chrome120',
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
    // Every page comes from this computer: nobody waits for a large file.
    chunkSizeWarningLimit: 2000,
  },
  server: { host: '127.0.0.1', port: 5556, strictPort: true },
  plugins: [containerResources(), plainContainerPages(), pagePolicy()],
});
