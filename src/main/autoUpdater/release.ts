import { createPublicKey, verify } from 'node:crypto';
import { isPlainRecord } from '#bridge/checks/plainRecord';
import type { OfferedRelease } from './hotpatch.ts';

/** What the publisher has signed about a release. */
export interface Release extends OfferedRelease {
  /** As Node names them: "darwin", "arm64". */
  system: string;
  architecture: string;
  /** Lowest version of the system, as the system itself counts; absent: any. */
  minimumSystemVersion?: string;
  /** Version of Node's interface for the compiled modules inside. */
  nodeModules: string;
  /** Lies beside the feed. */
  file: string;
  size: number;
  /** In base64. */
  sha512: string;
  /** Share of all installations, from 0 to 100, that may have the release by now. */
  rolloutPercentage: number;
}

const FILE_NAME = /^[a-z0-9][a-z0-9._-]*$/i;
const HASH = /^[a-z0-9+/]{86}==$/i;
const SYSTEM_VERSION = /^\d+(\.\d+)*$/;
const LARGEST_PACKAGE = 500 * 1024 * 1024;

/**
 * A feed holds the release's description as a text and the signature of exactly that text, so
 * nothing in it counts that the publisher has not signed. Later feeds may describe more.
 */
export function readRelease(feed: string, publicKey: string): Release {
  const { release, signature }: { release?: unknown; signature?: unknown } = asRecord(feed);
  if (typeof release !== 'string' || typeof signature !== 'string') throw new Error('The feed holds no signed release');
  if (!isSigned(release, signature, publicKey)) throw new Error("The release's signature is not the publisher's");
  const description = asRecord(release);
  if (!isRelease(description)) throw new Error('The release is not described in full');
  return description;
}

function isSigned(text: string, signature: string, publicKey: string): boolean {
  const key = createPublicKey({ key: Buffer.from(publicKey, 'base64'), format: 'der', type: 'spki' });
  return key.asymmetricKeyType === 'ed25519' && verify(null, Buffer.from(text), key, Buffer.from(signature, 'base64'));
}

function asRecord(text: string): Record<string, unknown> {
  const value: unknown = JSON.parse(text);
  if (!isPlainRecord(value)) throw new Error('The feed holds no record');
  return value;
}

function isRelease(value: Record<string, unknown>): value is Record<string, unknown> & Release {
  const { architecture, file, minimumSystemVersion, nodeModules, rolloutPercentage, sha512, size, system } = value;
  const isText = (member: unknown, form = /./): boolean => typeof member === 'string' && form.test(member);
  const isBetween = (member: unknown, least: number, most: number): boolean =>
    typeof member === 'number' && member >= least && member <= most;
  return (
    [architecture, nodeModules, system].every((member) => isText(member)) &&
    (minimumSystemVersion === undefined || isText(minimumSystemVersion, SYSTEM_VERSION)) &&
    isText(file, FILE_NAME) &&
    isText(sha512, HASH) &&
    Number.isInteger(size) &&
    isBetween(size, 1, LARGEST_PACKAGE) &&
    isBetween(rolloutPercentage, 0, 100)
  );
}
