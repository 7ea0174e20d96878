import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Modal } from './modal';

const dismissed: string[] = [];
const open: Modal[] = [];
const focusedId = () => document.activeElement?.id;

/** As their owners do, each closes when the user wants it gone. */
async function openModal(id: string): Promise<void> {
  const modal = new Modal({
    id,
    closeButtonId: `${id}Close`,
    fadeMs: 0,
    onDismiss() {
      dismissed.push(id);
      modal.close();
    },
  });
  open.push(modal);
  modal.open();
  await expect.poll(focusedId).toBe(`${id}Close`);
}

beforeEach(() => {
  dismissed.length = 0;
  const dialog = (id: string) => `<div id="${id}" style="display: none; position: fixed; inset: 0" inert aria-hidden="true">
    <section style="margin: 40px">
      Some text <button id="${id}Close">Close</button> <button disabled>Older</button> <a id="${id}Link" href="#">Link</a>
      <p id="${id}Text" tabindex="-1">More text</p>
    </section>
  </div>`;
  document.body.innerHTML = `<button id="opener">Open</button>${dialog('about')}${dialog('notes')}<button>After</button>`;
  document.getElementById('opener')!.focus();
});

afterEach(() => open.splice(0).forEach((modal) => modal.close()));

test('the focus goes round in the dialog and returns to where it was', async () => {
  await openModal('about');
  await userEvent.keyboard('{Tab}');
  expect(focusedId()).toBe('aboutLink');
  await userEvent.keyboard('{Tab}');
  expect(focusedId()).toBe('aboutClose');
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  expect(focusedId()).toBe('aboutLink');
  document.getElementById('aboutText')!.focus();
  await userEvent.keyboard('{Tab}');
  expect(focusedId()).toBe('aboutClose');
  await userEvent.click(document.getElementById('aboutClose')!);
  expect([dismissed, focusedId(), document.getElementById('about')!.inert]).toEqual([['about'], 'opener', true]);
});

test('what is typed in the payment form beside it leaves a dialog alone', async () => {
  document.body.insertAdjacentHTML(
    'beforeend',
    '<input-ledger-container><input id="amount" /><input id="date" /></input-ledger-container>',
  );
  await openModal('about');
  document.getElementById('amount')!.focus();
  await userEvent.keyboard('{Tab}');
  expect(focusedId()).toBe('date');
  await userEvent.keyboard('{Escape}');
  expect(dismissed).toEqual([]);
});

test('the last opened lies on top, and Escape closes it alone', async () => {
  await openModal('notes');
  await openModal('about');
  expect(document.elementFromPoint(5, 5)?.id).toBe('about');
  await userEvent.keyboard('{Escape}');
  expect([dismissed, focusedId()]).toEqual([['about'], 'notesClose']);
  await userEvent.keyboard('{Escape}');
  expect([dismissed, focusedId()]).toEqual([['about', 'notes'], 'opener']);

  await openModal('notes');
  await openModal('about');
  open.at(-2)!.close();
  expect(focusedId(), 'the lower one closes').toBe('aboutClose');
  await userEvent.keyboard('{Escape}');
  expect(focusedId()).toBe('opener');
});

test('a click beside the dialog closes it, text selected to beyond its edge does not', async () => {
  await openModal('about');
  const backdrop = document.getElementById('about')!;
  document.querySelector('#about section')!.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  backdrop.click();
  expect(dismissed).toEqual([]);
  await userEvent.click(backdrop, { position: { x: 5, y: 5 } });
  expect(dismissed).toEqual(['about']);
});
