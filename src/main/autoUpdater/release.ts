import { verify } from 'node:crypto';
import { isPlainRecord, type PlainRecord } from '#bridge/checks/plainRecord';
import type { OfferedRelease } from './hotpatch.ts';

/** What the publisher has signed about a release. */
export interface Release extends OfferedRelease {
  /** As Node names them: "darwin", "arm64". */
  system: string;
  architecture: string;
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

/**
 * A feed holds the release's description as a text and the signature of exactly that text, so
 * nothing in it counts that the publisher has not signed. Later feeds may describe more.
 */
export function readRelease(feed: string, publicKey: string): Release {
  const { release, signature } = asRecord(feed);
  if (typeof release !== 'string' || typeof signature !== 'string') throw new Error('The feed holds no signed release');
  const key = { key: Buffer.from(publicKey, 'base64'), format: 'der', type: 'spki' } as const;
  if (!verify(null, Buffer.from(release), key, Buffer.from(signature, 'base64')))
    throw new Error("The release's signature is not the publisher's");
  const description = asRecord(release);
  if (!isRelease(description)) throw new Error('The release is not described in full');
  return description;
}

function asRecord(text: string): PlainRecord {
  const value: unknown = JSON.parse(text);
  if (!isPlainRecord(value)) throw new Error('The feed holds no record');
  return value;
}

function isRelease(value: PlainRecord): value is PlainRecord & Release {
  const { architecture, file, nodeModules, rolloutPercentage, sha512, size, system } = value;
  return (
    [architecture, file, nodeModules, sha512, system].every((member) => typeof member === 'string') &&
    [rolloutPercentage, size].every((member) => typeof member === 'number')
  );
}
