import { pathToFileURL } from 'node:url';
import { join } from 'node:path';
import { findBrowser } from './browser.mjs';
import { build } from './build.mjs';
import { readOptions } from './options.mjs';

const options = readOptions(process.argv.slice(2));
const folder = await build();
const browser = findBrowser();
if (browser) process.env.LUMETO_BROWSER = browser;
if (options.headless) process.env.LUMETO_HEADLESS = '1';
if (options.theme) process.env.LUMETO_THEME = options.theme;
if (options.size) process.env.LUMETO_SIZE = options.size;
await import(pathToFileURL(join(folder, 'main.js')).href);
