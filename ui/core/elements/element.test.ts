import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { UiElement } from './element';

const trace = vi.spyOn(console, 'trace').mockImplementation(() => {});

beforeEach(() => trace.mockClear());
afterEach(() => (document.body.innerHTML = ''));

const press = (key: string) => document.dispatchEvent(new KeyboardEvent('keydown', { key }));

test('registering a name again replaces its listener; a key filter lets only that key through', () => {
  const heard: string[] = [];
  UiElement.onEvent(document, 'keydown', 'Test:close', () => heard.push('old'), { key: 'Escape' });
  UiElement.onEvent(document, 'keydown', 'Test:close', (event) => heard.push(event.key), { key: 'Escape' });
  press('Enter');
  press('Escape');
  UiElement.offEvent(document, 'keydown', 'Test:close', 'Escape');
  press('Escape');
  expect(heard).toEqual(['Escape']);
});

test('listeners take an id or a wrapper, and a missing target is no error', () => {
  document.body.innerHTML = '<button id="save"></button>';
  const handler = vi.fn();
  UiElement.onEventDo('save', 'click', 'Test:save', handler);
  UiElement.onEventDo(UiElement.getId('save'), 'click', 'Test:save', handler);
  UiElement.onEventDo('nowhere', 'click', 'Test:save', handler);
  UiElement.getId('save').el!.click();
  expect(handler).toHaveBeenCalledOnce();
});

test('an empty wrapper does nothing and says so once, when it is made', () => {
  const nothing = UiElement.getId('nowhere');
  expect(trace).toHaveBeenCalledExactlyOnceWith('Element not found.');
  expect(nothing.html('<b>a</b>').addClass('a').style({ color: 'red' }).fadeIn(10).value('a')).toBe(nothing);
  expect([nothing.text(), nothing.value(), nothing.attr('id'), nothing.valueAsFloat()]).toEqual(Array(4).fill(undefined));
  expect([nothing.contains(document.body), nothing.matches('*'), nothing.isVisible()]).toEqual([false, false, false]);
  expect(nothing.queryAll('*')).toEqual([]);
  expect(UiElement.getValueAsFloat('nowhere')).toBeNaN();
});

test('a data query matches whole words, and texts with blanks exactly', () => {
  document.body.innerHTML = `
    <i id="a" data-tags="food travel" data-only_for="LOANS"></i>
    <i id="b" data-name="Corner &quot;Shop&quot;"></i>`;
  const find = (query: Parameters<typeof UiElement.hasDatasetQuery>[0]) => UiElement.getDatasetQuery(query).el?.id;
  expect(find({ tags: 'travel' })).toBe('a');
  expect(find({ tags: ['travel', 'food'], only_for: 'LOANS' })).toBe('a');
  expect(find({ tags: 'trav' })).toBeUndefined();
  expect(find({ name: 'Corner "Shop"' })).toBe('b');
  expect(find({ name: 'Corner' })).toBe('b');
  expect(UiElement.hasDatasetQuery({})).toBe(false);
  expect(UiElement.hasDatasetQuery({ 'a:b': 'x' })).toBe(false);
});

test('markup is sanitised, text is not markup', () => {
  const box = UiElement.createElement('div');
  box.html('<b onclick="x">a</b>').appendHtml('<script>b</script>c').appendText('<i>');
  expect(box.el!.innerHTML).toBe('<b>a</b>c&lt;i&gt;');
  expect(box.text('one\n<two>').el!.innerHTML).toBe('one<br>&lt;two&gt;');
});

test('styles and classes', () => {
  const box = UiElement.createElement('div').style({ backgroundColor: 'red', '--hue': 4, opacity: 0 });
  expect(box.attr('style')).toBe('background-color: red; --hue: 4; opacity: 0;');
  expect(box.setDivImage('a").png').el!.style.backgroundImage).toBe('url("a\\").png")');
  const classes: (string | null | undefined)[] = [];
  const note = (element: UiElement) => classes.push(element.attr('class'));
  note(box.toggleClass('open', 'closed'));
  note(box.toggleClass('open', 'closed'));
  note(box.replaceClass('closed', 'gone'));
  note(box.replaceClass('closed', 'never'));
  note(box.addClass('fresh', true));
  expect(classes).toEqual(['open', 'closed', 'gone', 'gone', 'fresh']);
});

test('closest gives nothing rather than an empty wrapper', () => {
  document.body.innerHTML = '<p><b></b></p>';
  const bold = UiElement.getOne('b');
  expect(bold.closest('p')?.el?.localName).toBe('p');
  expect(bold.closest('table')).toBeUndefined();
});
