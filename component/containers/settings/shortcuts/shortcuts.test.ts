import { expect, test } from 'vitest';
import { shortcutKeys } from './shortcutTemplates';

test('keys are drawn as they look, and read out by their names', () => {
  document.body.innerHTML = shortcutKeys(['mod', 'ArrowDown', 'then', 'Click']).text;
  const row = document.querySelector('[role="group"]')!;
  expect(row.ariaLabel).toMatch(/^(Ctrl|Command) \+ Down arrow then Click$/);
  expect([...row.querySelectorAll('kbd')].map((cap) => cap.textContent).slice(1)).toEqual(['↓', 'Click']);
});
