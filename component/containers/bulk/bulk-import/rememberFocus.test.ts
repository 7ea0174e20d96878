import { expect, test } from 'vitest';
import { rememberFocus } from './rememberFocus';

const row = (name: string) =>
  `<button data-bulk-import-review-row-edit="${name}">Edit</button><button data-bulk-import-review-row-delete="${name}">Delete</button>`;

test('whoever was about to delete what another device has just taken away deletes nothing else', () => {
  const area = document.createElement('div');
  document.body.append(area);
  area.innerHTML = row('1') + row('2') + row('3');
  const focusAfter = (...names: string[]) => {
    const returnFocus = rememberFocus(area);
    area.innerHTML = names.map(row).join('');
    returnFocus();
    return document.activeElement!.outerHTML;
  };
  area.querySelector<HTMLElement>('[data-bulk-import-review-row-delete="2"]')!.focus();
  expect(focusAfter('0', '2', '3')).toContain('delete="2"');
  expect(focusAfter('0', '1', '3', '4')).toContain('edit="3"');
  area.remove();
});
