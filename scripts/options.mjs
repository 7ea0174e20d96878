/*
 * Turns command-line values into an options object; parseArgs throws on an option that isn't
 * listed here, while positionals are accepted and dropped.
 */
import { parseArgs } from 'node:util';

const OPTIONS = {
  demo: { type: 'boolean' },
  dev: { type: 'boolean' },
  headless: { type: 'boolean' },
  screenshot: { type: 'string' },
  size: { type: 'string' },
  theme: { type: 'string' },
};

export function readOptions(values) {
  const { values: options } = parseArgs({ args: values, options: OPTIONS, allowPositionals: true });
  return options;
}
