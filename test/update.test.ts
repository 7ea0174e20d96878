import { execFileSync, spawn } from 'node:child_process';
import { generateKeyPairSync } from 'node:crypto';
import { cpSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { chromium, type Browser, type Page } from 'playwright-core';
import { expect, inject, onTestFinished, test, vi } from 'vitest';
import { build } from '../scripts/build.mjs';
import { buildForNode } from '../scripts/build/parts.mjs';
import { assembleBuild, createInstallation } from '../scripts/package.mjs';
import { publishRelease } from '../scripts/release/publishRelease.mjs';
import { startHttpsServer } from '../src/main/testing/httpsServer.ts';
import { display } from './display.ts';

const project = join(import.meta.dirname, '..');
const PATIENCE = { timeout: 3 * inject('patienceMs'), interval: 100 };
/** A busy computer needs longer for a look that does succeed. */
const LONGEST_LOOK_MS = inject('patienceMs') / 6;

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'lumeto-update-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  return folder;
}

/** An installed build and a newer one, of the application as it is but for its feed. */
async function installAndPublish(folder: string): Promise<{ launcher: string; publicKey: string }> {
  const built = join(folder, 'built');
  // Applications of other tests come and go in that folder, and each leaves a note while it runs.
  cpSync(await build(), built, { recursive: true, filter: (source) => !/running-\d+$/.test(source) });
  await buildForNode(project, built, { main: 'test/programs/updatingHost.ts' });
  createInstallation(built, join(folder, 'installation'));
  const next = join(folder, 'next');
  assembleBuild(built, next);
  const description = JSON.parse(readFileSync(join(next, 'package.json'), 'utf8'));
  const newer = { version: '9.0.0', hotpatchRevision: 0, releaseTag: 'v9.0.0' };
  writeFileSync(join(next, 'package.json'), JSON.stringify({ ...description, ...newer }));
  const { publicKey, privateKey } = generateKeyPairSync('ed25519');
  publishRelease({ assembledFolder: next, outputFolder: folder, privateKey, system: 'win32' });
  return {
    launcher: join(folder, 'installation/launch.mjs'),
    publicKey: publicKey.export({ type: 'spki', format: 'der' }).toString('base64'),
  };
}

/** Sends half of the package, and the rest once the test has seen enough. Whoever asks again finds the feed broken. */
async function serveHaltingly(folder: string): Promise<{ feed: unknown; goOn(): void }> {
  let goOn = (): void => {};
  let questions = 0;
  const isSeen = new Promise<void>((resolve) => (goOn = resolve));
  const sendInHalves = async (reply: ServerResponse, content: Buffer): Promise<void> => {
    let sent = content.length >> 1;
    reply.write(content.subarray(0, sent));
    // Without a sign of life now and then the download would count as stalled.
    const drip = setInterval(() => reply.write(content.subarray(sent, (sent += 1))), 1000);
    await isSeen;
    clearInterval(drip);
    reply.end(content.subarray(sent));
  };
  const server = await startHttpsServer('api.lumeto.localhost', ({ url = '' }, reply) => {
    const file = join(folder, url);
    if (!existsSync(file)) reply.writeHead(404).end();
    else if (url.endsWith('.json')) reply.writeHead((questions += 1) > 1 ? 500 : 200).end(readFileSync(file));
    else void sendInHalves(reply, readFileSync(file));
  });
  onTestFinished(() => server.close());
  return { feed: server.locateServer(''), goOn };
}

/** The application replaces its process, so every look begins anew. */
async function connect(profile: string): Promise<Browser> {
  const [port] = readFileSync(join(profile, 'browser/DevToolsActivePort'), 'utf8').split('\n');
  return chromium.connectOverCDP(`http://127.0.0.1:${port}`, { timeout: LONGEST_LOOK_MS });
}

function showsPage(profile: string, isWanted: (page: Page) => Promise<boolean>): Promise<Page> {
  return vi.waitFor(async () => {
    const browser = await connect(profile);
    const [page] = browser.contexts()[0]?.pages() ?? [];
    // The workspace takes over the update's window, and a page that has just gone never answers.
    if (page && (await Promise.race([isWanted(page), pause(LONGEST_LOOK_MS, false)]))) return page;
    await browser.close();
    throw new Error('The window is not there yet');
  }, PATIENCE);
}

/** Until all of it has gone: the server writes into the profile last, and each of its processes is told a path in one of the folders. */
async function endApplication(installation: string, profile: string): Promise<void> {
  const control = await (await connect(profile)).newBrowserCDPSession();
  await control.send('Browser.close');
  const running = () => execFileSync('ps', ['-A', '-o', 'args='], { encoding: 'utf8' }).split('\n');
  const isOwn = (command: string) => command.includes(installation) || command.includes(profile);
  await vi.waitFor(() => expect(running().filter(isOwn)).toEqual([]), PATIENCE);
}

test.runIf(display)(
  'An installed build updates itself before it starts, and has notes to show; a broken feed keeps nobody out',
  async () => {
    const [folder, profile] = [newFolder(), newFolder()];
    const { launcher, publicKey } = await installAndPublish(folder);
    const { feed, goOn } = await serveHaltingly(folder);
    const updates = JSON.stringify({ publicKey, feed });
    const env = { ...process.env, DISPLAY: display, LUMETO_USER_DATA: profile, LUMETO_TEST_UPDATES: updates };
    spawn(process.execPath, [launcher], { env, stdio: 'ignore' });
    onTestFinished(() => endApplication(folder, profile));

    const downloading = await showsPage(profile, async (page) => (await page.innerText('[role=status]')) === 'Downloading update (50%)');
    expect(await downloading.evaluate(() => [innerWidth, innerHeight])).toEqual([460, 220]);
    // Without a listener the browser's driver would answer in place of the host, and let the window go.
    downloading.on('dialog', () => {});
    await downloading.close({ runBeforeUnload: true });
    goOn();

    const updated = await showsPage(profile, async (page) => (await page.evaluate(() => window.systemInfo?.getAppVersion())) === '9.0.0');
    expect(await updated.evaluate(() => window.changelogUpdate?.getPending('9.0.0'))).toMatchObject({ toVersion: '9.0.0' });
    const installation = () => JSON.parse(readFileSync(join(folder, 'installation/installation.json'), 'utf8'));
    await vi.waitFor(() => expect(installation()).toEqual({ current: expect.stringMatching(/^9\.0\.0\.0-/) }), PATIENCE);
  },
);
