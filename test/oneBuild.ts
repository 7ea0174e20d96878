import { build } from '../scripts/build.mjs';

/** Otherwise every start builds anew while somebody is at work, and the time that takes counts as the application's. */
export async function setup(): Promise<void> {
  process.env.LUMETO_BUILD = await build();
}
