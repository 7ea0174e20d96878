import type { ReportedHookContext, Reporter, TestCase } from 'vitest/node';

const LONG_MS = 60_000;

/** Names what has run for a minute and runs on: otherwise nobody sees which test hangs until its time is up. */
export class LongTests implements Reporter {
  readonly #running = new Map<string, NodeJS.Timeout>();

  onTestCaseReady({ id, module, fullName }: TestCase): void {
    this.#begin(id, `${module.relativeModuleId} > ${fullName}`);
  }

  onTestCaseResult({ id }: TestCase): void {
    this.#end(id);
  }

  onHookStart({ name, entity }: ReportedHookContext): void {
    // Those of a single test count as part of it.
    if (entity.type === 'module') this.#begin(entity.id, `${entity.relativeModuleId} > ${name}`);
  }

  onHookEnd({ entity }: ReportedHookContext): void {
    if (entity.type === 'module') this.#end(entity.id);
  }

  #begin(id: string, name: string): void {
    this.#running.set(
      id,
      setTimeout(() => console.log(`Running for a minute already: ${name}`), LONG_MS),
    );
  }

  #end(id: string): void {
    clearTimeout(this.#running.get(id));
    this.#running.delete(id);
  }
}
