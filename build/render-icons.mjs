import { writeFileSync } from 'node:fs';
import { chromium } from 'playwright-core';
import { findBrowser } from '../scripts/setup/browser.mjs';
import { drawIcon } from './mark.mjs';

const ICO_SIZE = 256;
const browser = await chromium.launch({ executablePath: findBrowser() });

async function render(svg, size) {
  const page = await browser.newPage({ viewport: { width: size, height: size } });
  await page.setContent(`<style>body{margin:0}svg{display:block;width:${size}px}</style>${svg}`);
  const image = await page.screenshot({ omitBackground: true });
  await page.close();
  return image;
}

/** An icon file with one picture: its header, its directory, the PNG as it is. */
function asIco(png) {
  const head = Buffer.alloc(22);
  head.writeUInt16LE(1, 2);
  head.writeUInt16LE(1, 4);
  head.writeUInt16LE(1, 10);
  head.writeUInt16LE(32, 12);
  head.writeUInt32LE(png.length, 14);
  head.writeUInt32LE(head.length, 18);
  return Buffer.concat([head, png]);
}

const save = (name, data) => writeFileSync(new URL(name, import.meta.url), data);

for (const theme of ['dark', 'light']) {
  save(`lumeto-${theme}.png`, await render(drawIcon(theme), 512));
  save(`lumeto-${theme}-macos.png`, await render(drawIcon(theme, 0.1), 512));
}
save('lumeto.ico', asIco(await render(drawIcon('dark'), ICO_SIZE)));
await browser.close();
