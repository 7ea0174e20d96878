import { chooseBrowser } from './browser.mjs';

// These are for working on Lumeto; an installed one listens to nobody but its user.
for (const name of ['LUMETO_DEMO', 'LUMETO_DEVELOPMENT', 'LUMETO_DEVTOOLS_PORT', 'LUMETO_DEV_URL']) delete process.env[name];
chooseBrowser();
await import('./main.js');
