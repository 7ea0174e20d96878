import { parseArgs } from 'node:util';

const OPTIONS = {
  demo: { type: 'boolean', default: false },
  dev: { type: 'boolean', default: false },
  headless: { type: 'boolean', default: false },
  /** The demo without its user: what somebody new sees. */
  'signed-out': { type: 'boolean', default: false },
  screenshot: { type: 'string' },
  size: { type: 'string' },
  theme: { type: 'string' },
};

const SIZE = /^(\d{3,5})x(\d{3,5})$/;
const THEME = /^(dark|light)$/;

/** `npm start --size 1440x900` leaves the option's name with npm and passes the bare value on: both ways count. */
export function readOptions(values, environment = process.env) {
  const { values: options, positionals } = parseArgs({ args: values, options: OPTIONS, allowPositionals: true });
  const takeBare = (matches) => positionals.splice(positionals.findIndex(matches), 1)[0];
  const fromNpm = (name, matches) => {
    const value = environment[`npm_config_${name}`];
    if (value === undefined || options[name] !== undefined) return;
    options[name] = value === 'true' && positionals.some(matches) ? takeBare(matches) : value;
  };
  options.headless ||= environment.npm_config_headless === 'true';
  options['signed-out'] ||= environment.npm_config_signed_out === 'true';
  fromNpm('size', (value) => SIZE.test(value));
  fromNpm('theme', (value) => THEME.test(value));
  fromNpm('screenshot', () => true);

  // The system hands its addresses over like this.
  const unknown = positionals.find((value) => !value.startsWith('lumeto:'));
  if (unknown) throw new Error(`"${unknown}" is no option of Lumeto`);
  if (options.size !== undefined && !SIZE.test(options.size)) throw new Error('--size takes a width and a height, as in --size 1440x900');
  if (options.theme !== undefined && !THEME.test(options.theme)) throw new Error('--theme takes "dark" or "light"');
  if (options.screenshot === 'true' || options.screenshot === '')
    throw new Error('--screenshot takes the name of a file, as in --screenshot lumeto.png');
  return options;
}
