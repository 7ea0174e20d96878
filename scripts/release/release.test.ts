/*
 * Tests publisher and updater together: a release is made with publishRelease, served over a local
 * HTTPS server and offered to an installed build through runForcedUpdateGate. startInstalled does
 * all of that in a folder of its own and reports what the gate did, what the user saw and what the
 * installation holds afterwards. The tests differ in the Offer they pass, which can change the
 * release, the installation's state or the published feed. They cover updates that are installed,
 * offers that are passed over in silence, and offers that are refused with an error in the log.
 */
import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Appearance } from '../../src/main/appearance.ts';
import { runForcedUpdateGate } from '../../src/main/autoUpdater/atStart.ts';
import { FakePlatform } from '../../src/main/testing/fakePlatform.ts';
import { startHttpsServer } from '../../src/main/testing/httpsServer.ts';
import { memoryStore } from '../../src/main/testing/memoryStore.ts';
import { pack, publishRelease } from './publishRelease.mjs';

const publisher = generateKeyPairSync('ed25519');
/**
 * The same base64 DER form in which the release script compares settings.updateKey.
 */
const publicKey = publisher.publicKey.export({ type: 'spki', format: 'der' }).toString('base64');
const appearance: Appearance = {
  getAppearance: () => ({ preference: 'dark', theme: 'dark' }),
  getAppearanceBackground: () => '#000000',
  attachAppearanceWindow: () => {},
};

/**
 * Parent of the folders that startInstalled makes for its cases, so that concurrent tests share no
 * files and one removal clears them all.
 */
let root = '';

beforeAll(() => {
  root = mkdtempSync(join(tmpdir(), 'lumeto-release-'));
  vi.spyOn(console, 'info').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterAll(() => rmSync(root, { recursive: true }));

/**
 * What a test wants to differ from the ordinary case; startInstalled fills in the rest, namely
 * version 1.3.0, signed by the publisher, for an installation whose state names only its current
 * build.
 */
interface Offer {
  /** Members of the new build's package description. */
  next?: object;
  /**
   * Another key than the publisher's gives a signature that doesn't fit the public key handed to
   * the gate.
   */
  privateKey?: typeof publisher.privateKey;
  /**
   * Left undefined, it falls to publishRelease's own default of 100.
   */
  rolloutPercentage?: number;
  /** The installation's own, given the name that the offered build gets. */
  state?(build: string): object;
  /** What happens to the feed between its publisher and the installation. */
  tamper?(feed: PublishedFeed): void;
}

/** The feed's folder, as somebody in between could change it. */
class PublishedFeed {
  readonly description: string;
  readonly archive: string;

  constructor(folder: string, file: string) {
    this.description = join(folder, 'updates/win', `${process.arch}.json`);
    this.archive = join(folder, 'updates/win', file);
  }

  /**
   * Leaves the signature as it is, so a changed description no longer matches it; describe is the
   * way to change one and sign it again.
   */
  change(file: string, change: (content: Buffer) => Buffer | string): void {
    writeFileSync(file, change(readFileSync(file)));
  }

  /** With the publisher's own signature, as if the release had been made so. */
  describe(changes: object): void {
    // The release is a string within the JSON file, so it is parsed a second time before the
    // changes are merged in.
    const { release } = JSON.parse(readFileSync(this.description, 'utf8'));
    const text = JSON.stringify({ ...JSON.parse(release), ...changes });
    const signature = sign(null, Buffer.from(text), publisher.privateKey).toString('base64');
    writeFileSync(this.description, JSON.stringify({ release: text, signature }));
  }

  replaceArchive(archive: Buffer): void {
    writeFileSync(this.archive, archive);
    // Size and hash are made to fit the new archive, so that it can only be refused for what is
    // inside it.
    this.describe({ size: archive.length, sha512: createHash('sha512').update(archive).digest('base64') });
  }
}

/**
 * The least that stands in for a build here: an empty bridge script and a package description,
 * whose version and revision publishRelease reads.
 */
function writeBuild(folder: string, description: object): void {
  mkdirSync(join(folder, 'autoUpdater'), { recursive: true });
  writeFileSync(join(folder, 'autoUpdater/bridge.js'), '');
  writeFileSync(join(folder, 'package.json'), JSON.stringify({ name: 'lumeto', ...description }));
}

/** Starts an installed 1.2.3, revision 3, while its feed offers something. */
async function startInstalled({
  next = { version: '1.3.0' },
  privateKey = publisher.privateKey,
  rolloutPercentage,
  state = () => ({ current: 'first' }),
  tamper,
}: Offer) {
  // Plays three parts: the publisher's output folder, the root of the web server and the user's
  // data folder, where lumeto.log appears.
  const folder = mkdtempSync(join(root, 'case-'));
  const installation = join(folder, 'installation');
  writeBuild(join(installation, 'builds/first'), { version: '1.2.3', hotpatchRevision: 3 });
  writeBuild(join(installation, 'builds/before'), { version: '1.2.2' });
  writeBuild(join(folder, 'next'), next);
  const release = { assembledFolder: join(folder, 'next'), system: 'win32', rolloutPercentage };
  const { file, sha512, version } = publishRelease({ ...release, outputFolder: folder, privateKey });
  const build = `${version}.0-${Buffer.from(sha512, 'base64').toString('hex', 0, 6)}`;
  writeFileSync(join(installation, 'installation.json'), JSON.stringify(state(build)));
  // Makes this test process the owner of the installation, as the launcher would have done with
  // its own number.
  writeFileSync(join(installation, 'owner.pid'), String(process.pid));
  // Has to come after publishing, when there are files to change, and before the gate asks for
  // them.
  tamper?.(new PublishedFeed(folder, file));
  const server = await startHttpsServer('api.lumeto.localhost', ({ url = '' }, reply) => {
    // Request paths such as /updates/win/x64.json map straight to files below the case's folder. A
    // deleted description therefore answers 404, like a feed without a release.
    const isThere = existsSync(join(folder, url));
    reply.writeHead(isThere ? 200 : 404).end(isThere ? readFileSync(join(folder, url)) : '');
  });

  const platform = new FakePlatform();
  platform.appPath = join(installation, 'builds/first');
  platform.userDataPath = folder;
  const store = memoryStore();
  const source = { system: 'win32', publicKey, locateServer: server.locateServer };
  const gate = runForcedUpdateGate({ platform, appearance, store }, source);
  // An installed update shows in a recorded restart and not in the gate's promise, so both are
  // watched.
  const restarted = vi.waitFor(() => expect(platform.restarts).toHaveLength(1)).then(() => 'restarts');
  // Whichever comes first is the outcome. If there is no restart before waitFor gives up, and the
  // gate hasn't finished either, the race rejects and the test fails.
  const outcome = await Promise.race([gate.then(() => 'starts'), restarted]);
  restarted.catch(() => {});
  await server.close();
  const statuses = platform.openWindows.flatMap(({ page }) => page.sent.map(([, text]) => text));
  const { current, previous } = JSON.parse(readFileSync(join(installation, 'installation.json'), 'utf8'));
  // Without a log file this is an empty string, which the silent cases compare with.
  const log = existsSync(join(folder, 'lumeto.log')) ? readFileSync(join(folder, 'lumeto.log'), 'utf8') : '';
  return { outcome, statuses, current, previous, log, marker: store.get('changelog.pendingUpdate'), builds: join(installation, 'builds') };
}

test.concurrent('a newer version is installed, and its notes are due', async () => {
  const { outcome, statuses, current, previous, marker, builds } = await startInstalled({});
  expect(outcome).toBe('restarts');
  expect(statuses).toEqual(['Checking for updates', 'Downloading update', 'Downloading update (100%)', 'Restarting to apply update']);
  expect(JSON.parse(readFileSync(join(builds, current, 'package.json'), 'utf8')).version).toBe('1.3.0');
  // The build that was running becomes the way back, and the folder of 1.2.2, which the state
  // doesn't name, is gone.
  expect([previous, readdirSync(builds)]).toEqual(['first', [current, 'first']]);
  expect(existsSync(join(builds, '../owner.pid')), 'the next process may start before this one has ended').toBe(false);
  expect(marker).toMatchObject({ fromVersion: '1.2.3', toVersion: '1.3.0', platform: 'win32' });
});

test.concurrent('a repair of the same version is installed without notes', async () => {
  // Only the revision is higher, 4 against the installed 3, which is enough for an update but
  // leaves no changelog marker.
  const next = { version: '1.2.3', hotpatchRevision: 4, releaseTag: 'v1.2.3-hf.4' };
  const { outcome, current, marker } = await startInstalled({ next });
  expect([outcome, marker]).toEqual(['restarts', undefined]);
  expect(current).toMatch(/^1\.2\.3\.4-/);
});

test.concurrent('the way back from an update of a build on trial leads to the one before both', async () => {
  // startsLeft says that the running build hasn't proved itself. So previous stays at before
  // instead of moving to first, and the folder before is kept.
  const state = () => ({ current: 'first', previous: 'before', startsLeft: 2 });
  const { current, previous, builds } = await startInstalled({ state });
  expect([previous, readdirSync(builds)]).toEqual(['before', [current, 'before', 'first']]);
});

// Offers that are valid or absent but not meant for this installation, which has version 1.2.3,
// revision 3. The foreign system's release is signed again by describe, so that its system is the
// reason and not a bad signature.
test.concurrent.each<[string, Offer]>([
  ['the same release', { next: { version: '1.2.3', hotpatchRevision: 3, releaseTag: 'v1.2.3-hf.3' } }],
  ['an older version', { next: { version: '1.2.2' } }],
  ['a roll-out that has not begun', { rolloutPercentage: 0 }],
  ["another system's release", { tamper: (feed) => feed.describe({ system: 'darwin' }) }],
  ['a release that did not start', { state: (build) => ({ current: 'first', refused: build }) }],
  ['no release at all', { tamper: ({ description }) => rmSync(description) }],
])('with %s the application starts without a word', async (_name, offer) => {
  const { outcome, statuses, current, log } = await startInstalled(offer);
  expect([outcome, current, log]).toEqual(['starts', 'first', '']);
  // On a busy computer even the question takes long enough to be seen.
  expect(['', 'Checking for updates']).toContain(statuses.join());
});

/**
 * Flips the lowest bit, so that a 6 becomes a 7. The length stays the same, which leaves the hash
 * to tell the difference.
 */
const flipLastByte = (content: Buffer): Buffer => Buffer.concat([content.subarray(0, -1), Buffer.from([(content.at(-1) ?? 0) ^ 1])]);
/**
 * The description stays well-formed JSON, and just its signature stops fitting.
 */
const raiseVersion = (text: Buffer): string => text.toString().replace('1.3.0', '1.4.0');
/**
 * Carries the offered version, so the package that adds a file for outside is refused for that
 * file's path and not for its version.
 */
const own = { name: 'package.json', body: Buffer.from('{"version":"1.3.0"}') };
const older = { ...own, body: Buffer.from('{"version":"1.2.2"}') };
/** Published by mistake, so to speak: with a good signature. */
const publishing = (...files: object[]): Offer => ({ tamper: (feed) => feed.replaceArchive(pack(files)) });

// Offers that must be refused after the user has seen the update begin. The third member is a part
// of the message expected in the log, which shows that the intended check stopped the update and
// not an earlier one.
test.concurrent.each<[string, Offer, string]>([
  ["a stranger's signature", { privateKey: generateKeyPairSync('ed25519').privateKey }, "not the publisher's"],
  ['a changed description', { tamper: (feed) => feed.change(feed.description, raiseVersion) }, "not the publisher's"],
  ['a broken description', { tamper: (feed) => feed.change(feed.description, () => '{"release":') }, 'JSON'],
  ['a changed package', { tamper: (feed) => feed.change(feed.archive, flipLastByte) }, 'not the one that was published'],
  ['a package cut short', { tamper: (feed) => feed.change(feed.archive, (content) => content.subarray(0, 100)) }, 'shorter than'],
  ['a package of another version', publishing(older), 'another release'],
  ['a file for outside', publishing(own, { ...own, name: 'dist/../../first/main.js' }), 'for elsewhere'],
])('after %s the application starts as it was', async (_name, offer, reason) => {
  const { outcome, statuses, current, builds, log } = await startInstalled(offer);
  expect([outcome, current, statuses.at(-1)]).toEqual(['starts', 'first', 'Update failed - starting app']);
  // A downloaded .package may remain beside the two old builds, but no folder of a build that was
  // unpacked or begun.
  expect(readdirSync(builds).filter((name) => !/^(before|first|.*\.package)$/.test(name))).toEqual([]);
  expect(log).toContain(reason);
});
