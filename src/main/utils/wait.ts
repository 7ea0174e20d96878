/** Not that of `node:timers/promises`, which no test can hurry. */
export function wait(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}
