import { randomBytes } from 'node:crypto';
import type { SchemeReply } from '../../types.ts';

const KEPT_MS = 60_000;

interface KeptReply {
  packed: Buffer;
  contextId: number;
}

/** A page stands still while it takes a long message, so it fetches large replies itself: each once, from an address nobody can guess. */
export class LargeReplies {
  private readonly kept = new Map<string, KeptReply>();

  /** Gives the path under which the scripts of that context find it. */
  keep(packed: Buffer, contextId: number): string {
    const path = `/reply-${randomBytes(16).toString('hex')}`;
    this.kept.set(path, { packed, contextId });
    setTimeout(() => this.kept.delete(path), KEPT_MS).unref();
    return path;
  }

  take(path: string, isMeantFor: (contextId: number) => boolean): SchemeReply | null {
    const reply = this.kept.get(path);
    if (!reply || !isMeantFor(reply.contextId)) return null;
    this.kept.delete(path);
    // It must not stay on the disk.
    return { status: 200, headers: { 'content-type': 'application/gzip', 'cache-control': 'no-store' }, body: reply.packed };
  }
}
