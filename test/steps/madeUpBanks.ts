import type { Application } from '../application.ts';
import { linkBank } from './linkBank.mjs';

/** Tells the made-up banks what to do, from outside the application; answers with their page. */
export async function tellBanks(application: Application, words?: Record<string, string>): Promise<string> {
  const [address = ''] = /http:\S+\/banks/.exec(application.output) ?? [];
  const reply = await fetch(address, words && { method: 'POST', body: new URLSearchParams(words) });
  return reply.text();
}

/** Links a bank in the settings, which stay open, and answers with its account. */
export async function linkAccount(application: Application): Promise<string> {
  await linkBank(application.page);
  const [, account = ''] = /name="account" value="([^"]+)/.exec(await tellBanks(application)) ?? [];
  return account;
}
