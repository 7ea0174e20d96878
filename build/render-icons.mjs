import { writeFileSync } from 'node:fs';
import { chromium } from 'playwright-core';
import { findBrowser } from '../scripts/setup/browser.mjs';
import { drawIcon } from './mark.mjs';

const browser = await chromium.launch({ executablePath: findBrowser() });

async function render(svg, size) {
  const page = await browser.newPage({ viewport: { width: size, height: size } });
  await page.setContent(`<style>body{margin:0}svg{display:block;width:${size}px}</style>${svg}`);
  const image = await page.screenshot({ omitBackground: true });
  await page.close();
  return image;
}

const save = (name, data) => writeFileSync(new URL(name, import.meta.url), data);

for (const theme of ['dark', 'light']) {
  save(`lumeto-${theme}.png`, await render(drawIcon(theme), 512));
  save(`lumeto-${theme}-macos.png`, await render(drawIcon(theme, 0.1), 512));
}
await browser.close();
