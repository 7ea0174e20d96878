import { expect, test } from 'vitest';
import { EventBus } from '#core/eventBus';
import { choose, element, isSaveShown, names, openSettings, openTab, type, warnings } from '../testing/openSettings';

openSettings();

test('categories have names of their own, and one that is required', async () => {
  for (const [name, title] of [
    ['baseLINE', 'Category Reserved'],
    [' groceries', 'Category Already Exists'],
  ]) {
    type('categoryNameInput', name);
    element('addCategory').click();
    expect(warnings.at(-1)!.title).toBe(title);
  }
  choose('spendingBucketType', 'irregular');
  type('categoryNameInput', 'pet food');
  element('addCategory').click();
  expect(names('irregularCategoryList')).toEqual(['Pet Food']);
  document.querySelector<HTMLElement>('.deleteCategory[data-name="Subscription"]')!.click();
  document.querySelector<HTMLElement>('.deleteCategory[data-name="Rent"]')!.click();
  expect(names('fixedCategoryList')).toEqual(['Subscription']);
  expect(document.querySelector('.userCategory[data-name="Groceries"] .categoryUsageBadge')!.textContent).toBe('1');
});

test('a dragged category changes its bucket, also while payments come in, and Escape puts it back', async () => {
  await openTab('categories');
  const drag = (name: string, to: string) => {
    const card = document.querySelector(`.userCategory[data-name="${name}"]`)!;
    const [from, target] = [card.getBoundingClientRect(), element(to).getBoundingClientRect()];
    const fire = (type: string, on: EventTarget, { left, top }: DOMRect) =>
      on.dispatchEvent(new MouseEvent(type, { clientX: left + 5, clientY: top + 5, bubbles: true, cancelable: true }));
    fire('mousedown', card, from);
    fire('mousemove', document, target);
    return () => fire('mouseup', document, target);
  };
  drag('Groceries', 'fixedCategoryList');
  expect(names('fixedCategoryList')).toEqual(['Groceries', 'Rent', 'Subscription']);
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', cancelable: true }));
  expect([names('flexibleCategoryList'), isSaveShown()]).toEqual([['Groceries', 'Transport'], false]);
  const drop = drag('Groceries', 'fixedCategoryList');
  EventBus.emit('Realtime:ResourcesChanged', { resources: ['transactions'], source: 'server' });
  drop();
  expect([names('flexibleCategoryList'), names('fixedCategoryList'), isSaveShown()]).toEqual([
    ['Transport'],
    ['Groceries', 'Rent', 'Subscription'],
    true,
  ]);
});
