import { html } from '#domain/markup';
import type { ServerContext } from '#server/core/context';
import { keyedHash } from '#server/core/secrets';
import { apiOrigin } from '#settings';

/** Other pages in the same browser can't guess it, and so can't play. */
export function stagePath({ secret }: ServerContext, part: 'banks' | 'brokerages'): string {
  return `/sandbox/${keyedHash(secret, 'stage').slice(0, 32)}/${part}`;
}

/** Tells the developer where the page is, once everything else is up. */
export function announceStage({ door }: ServerContext, path: string, part: string): void {
  void door.addressFor(apiOrigin + path).then((address) => console.log(`Made-up ${part} do what you say at ${address}`));
}

export const stageStyle = html`<style>
  main { max-width: 720px; align-self: start }
  section { border-top: 1px solid var(--line); margin-top: 32px; padding-top: 24px }
  h2 { font-size: 16px; font-weight: 500; margin: 0 }
  form { margin-top: 16px } form p { margin: 0; color: var(--text) }
  .buttons { flex-wrap: wrap; align-items: center; margin-top: 8px }
  button { flex: none; height: 32px; padding: 0 12px; font-weight: 400 }
  select, input:not([type=checkbox]) { height: 32px; width: auto; border: 0; border-radius: 7px; padding: 0 10px; font: inherit; background: var(--soft); color: var(--text) }
  form label { border: 0; padding: 0 8px; gap: 6px }
</style>`;
