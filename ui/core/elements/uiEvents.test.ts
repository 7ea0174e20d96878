import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { UiEvents } from './uiEvents';

afterEach(() => (document.body.innerHTML = ''));

const movePointer = (clientX: number, clientY = 0) => document.dispatchEvent(new PointerEvent('pointermove', { clientX, clientY }));

test('the last click handler of a selector holds, for elements added later too', () => {
  const heard: string[] = [];
  UiEvents.onClick('.row', () => heard.push('old'));
  UiEvents.onClick('.row', (_event, row) => heard.push(row.id));
  document.body.innerHTML = '<div class="row" id="first"><b>a</b></div><i></i>';
  document.querySelector('b')!.click();
  document.querySelector('i')!.click();
  expect(heard).toEqual(['first']);
});

test.each(['Enter', ' '])('holding "%s" presses one button once, not also the one that has the focus next', async (key) => {
  document.body.innerHTML = '<button id="first">Delete</button><button id="second">Delete</button>';
  const [first, second] = document.querySelectorAll('button');
  const pressed: string[] = [];
  UiEvents.onClick('button', (_event, { id }) => {
    pressed.push(id);
    second.focus();
  });
  first.focus();
  await userEvent.keyboard(`{${key}>5/}`);
  expect(pressed).toEqual(['first']);
});

test('a developer hears of it when one area takes the clicks of another', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const listenAs = async (area: string) => {
    const code = `export default (events) => events.onClick('#taken', () => {});\n//# sourceURL=component/containers/${area}/${area}.ts`;
    const module = await import(/* @vite-ignore */ `data:text/javascript,${encodeURIComponent(code)}`);
    module.default(UiEvents);
  };
  await listenAs('budget');
  await listenAs('budget');
  expect(warn).not.toHaveBeenCalled();
  await listenAs('loans');
  expect(warn).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('went to budget and now go to loans'));
  warn.mockRestore();
});

test('a change is heard of only when the value differs', () => {
  document.body.innerHTML = '<input id="name" value="a">';
  const input = document.querySelector('input')!;
  const heard: string[] = [];
  UiEvents.onChange('name', () => heard.push(input.value));
  for (const value of ['a', 'b', 'b', 'a']) {
    input.value = value;
    input.dispatchEvent(new Event('input'));
  }
  expect(heard).toEqual(['b', 'a']);
});

test('the pointer counts as gone beyond the distance, once, and not in the first moments', () => {
  document.body.innerHTML = `
    <i style="position: fixed; left: 0; top: 0; width: 10px; height: 10px"></i>
    <b style="position: fixed; left: 90px; top: 0; width: 10px; height: 10px"></b>`;
  const clock = vi.spyOn(performance, 'now').mockReturnValue(1000);
  const gone = vi.fn();
  UiEvents.mouseOutDistance([...document.body.children], gone);
  movePointer(500);
  clock.mockReturnValue(1120);
  movePointer(180);
  expect(gone).not.toHaveBeenCalled();
  movePointer(181);
  movePointer(500);
  expect(gone).toHaveBeenCalledOnce();
  clock.mockRestore();
});

test('a dispatched event carries its detail and can be cancelled', () => {
  const listener = (event: Event) => (event as CustomEvent<{ id: number }>).detail.id === 4 && event.preventDefault();
  document.addEventListener('test:choose', listener);
  expect(UiEvents.dispatch(document.body, 'test:choose', { cancelable: true, detail: { id: 4 } })).toBe(false);
  expect(UiEvents.dispatch(document.body, 'test:choose')).toBe(true);
  expect(UiEvents.dispatch(null, 'test:choose')).toBe(false);
  document.removeEventListener('test:choose', listener);
});
