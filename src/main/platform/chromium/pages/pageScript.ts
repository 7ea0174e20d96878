import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';

export interface PageScript {
  /** Global name of the function that reaches the desktop; the script takes it away before the page sees it. */
  binding: string;
  /** Event that carries the desktop's answers. */
  answers: string;
  source: string;
}

/** The desktop's own script with the bridge script inside it, for every document of a page. */
export function pageScript(appPath: string, isDevelopment: boolean, bridgeScript: string): PageScript {
  const binding = `desktop${randomBytes(8).toString('hex')}`;
  const answers = `answers${randomBytes(16).toString('hex')}`;
  const desktopScript = readFileSync(join(appPath, 'desktop.js'), 'utf8');
  const source = `((desktop) => {
${desktopScript}
})({
  binding: ${JSON.stringify(binding)},
  answers: ${JSON.stringify(answers)},
  isDevelopment: ${isDevelopment},
  isGuest: ${bridgeScript === ''},
  openBridge(bridgeTransport) {
${bridgeScript}
  },
});`;
  return { binding, answers, source };
}
