import type { ReportedHookContext, Reporter, TestCase } from 'vitest/node';

const LONG_MS = 60_000;

/** Names what has run for a minute and runs on: otherwise nobody sees which test hangs until its time is up. */
export class LongTests implements Reporter {
  /** The end of a quick one may be told before its beginning. */
  readonly #ended = new Set<string>();

  onTestCaseReady({ id, module, fullName }: TestCase): void {
    this.#watch(id, `${module.relativeModuleId} > ${fullName}`);
  }

  onTestCaseResult({ id }: TestCase): void {
    this.#ended.add(id);
  }

  onHookStart({ name, entity }: ReportedHookContext): void {
    // Those of a single test count as part of it.
    if (entity.type === 'module') this.#watch(name + entity.id, `${entity.relativeModuleId} > ${name}`);
  }

  onHookEnd({ name, entity }: ReportedHookContext): void {
    this.#ended.add(name + entity.id);
  }

  #watch(id: string, name: string): void {
    setTimeout(() => this.#ended.has(id) || console.log(`Running for a minute already: ${name}`), LONG_MS).unref();
  }
}
