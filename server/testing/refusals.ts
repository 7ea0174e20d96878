import type { TestUser } from './testApp';

type Attempt = [what: string, path: string, body: object];

/** Names those attempts that aren't refused with a reason, or change what `shownAt` answers: there should be none. */
export async function notRefused(user: TestUser, shownAt: string, attempts: readonly Attempt[]): Promise<string[]> {
  const read = async () => JSON.stringify(await user.get(shownAt));
  const before = await read();
  const wrong: string[] = [];
  for (const [what, path, body] of attempts) {
    const { success, message = '' } = await user.post(path, body);
    const isRefused = !success && message !== '' && !message.includes('went wrong');
    if (!isRefused || (await read()) !== before) wrong.push(what);
  }
  return wrong;
}
