import { expect, test } from 'vitest';
import { readOptions } from './options.mjs';

const wanted = { headless: true, size: '1440x900', theme: 'dark', screenshot: 'lumeto.png' };

test.each([
  ['after "--"', ['--headless', '--size', '1440x900', '--theme=dark', '--screenshot', 'lumeto.png'], {}],
  [
    'taken away by npm',
    ['lumeto.png', '1440x900'],
    { npm_config_headless: 'true', npm_config_size: 'true', npm_config_theme: 'dark', npm_config_screenshot: 'true' },
  ],
  [
    'taken away by an older npm',
    ['1440x900', 'dark', 'lumeto.png'],
    { npm_config_headless: 'true', npm_config_size: 'true', npm_config_theme: 'true', npm_config_screenshot: 'true' },
  ],
])('options are understood %s', (_way, values, environment) => {
  expect(readOptions(values, environment)).toMatchObject(wanted);
});

test.each([
  [['--size', 'big'], '--size takes'],
  [['--theme', 'blue'], '--theme takes'],
  [['lumeto.png'], 'no option'],
])('%j is refused with a word on what to do', (values, message) => {
  expect(() => readOptions(values, {})).toThrow(message);
});
