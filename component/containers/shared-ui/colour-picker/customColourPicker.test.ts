/*
 * Drives real pickers in a browser with mouse and keyboard, and checks their value, their
 * attribute, the events that reach the document and which panel is open. Each test gets a fresh
 * stage. Open panels are looked up in the shared layer, not in the picker, because that is where
 * they stand.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../../../ui/styles/main.css';
import { openStage } from '../testing/stage';
import { CustomColourPicker } from './customColourPicker';

let stage: HTMLElement;

beforeEach(async () => {
  stage = await openStage();
  // Vitest runs a function returned from beforeEach as the clean-up after the test.
  return () => stage.remove();
});

function add(markup: string): CustomColourPicker {
  stage.insertAdjacentHTML('beforeend', markup);
  return stage.querySelector<CustomColourPicker>('custom-colour-picker:last-of-type')!;
}
/**
 * A function, so that the layer is looked up at the time of use and not while the module loads.
 */
const layer = () => document.querySelector('[data-shared-colour-picker-root]')!.shadowRoot!;
const inPanel = <E extends HTMLElement>(selector: string) => layer().querySelector<E>(`.colour-picker-panel ${selector}`)!;
const hex = () => inPanel<HTMLInputElement>('.panel-hex');

/** All that the page hears, from the open panel too. */
function listen(picker: CustomColourPicker): string[] {
  const heard: string[] = [];
  const note = ({ type }: Event) => heard.push(`${type} ${picker.value}`);
  for (const name of ['input', 'change']) {
    // Listening on the document and not on the picker also catches events that leak out of the
    // panel, which would show up as extra entries.
    document.addEventListener(name, note);
    onTestFinished(() => document.removeEventListener(name, note));
  }
  return heard;
}

test('its attribute always says which colour it has', () => {
  const picker = add('<custom-colour-picker value="ABC" name="fund"></custom-colour-picker>');
  const colours = () => [picker.value, picker.getAttribute('value')];
  expect(colours()).toEqual(['#aabbcc', '#aabbcc']);
  picker.removeAttribute('value');
  expect(colours()).toEqual(['#ffffff', '#ffffff']);
  expect(picker.randomise()).toBe(picker.getAttribute('value'));
  // Random colours have a lightness of at most 87, so they can't turn out white by chance.
  expect(add('<custom-colour-picker data-random="true"></custom-colour-picker>').value).not.toBe('#ffffff');
});

test('codes of three and of six digits can be typed, and mended in the middle', async () => {
  const picker = add('<custom-colour-picker></custom-colour-picker>');
  const heard = listen(picker);
  await userEvent.click(picker);
  // Opening selects the code, so typing replaces it. 'a' and 'a1' name no colour, which leaves one
  // event for the three keys.
  await userEvent.keyboard('a1b');
  expect([hex().value, heard]).toEqual(['#AA11BB', ['input #aa11bb']]);
  // The field shows #AA11BB by now, yet '2' has to join the 'a1b' that was typed. 'a1b2' and
  // 'a1b2c' name no colour, so again just one event follows.
  await userEvent.keyboard('2c3');
  expect([hex().value, heard.slice(1)]).toEqual(['#A1B2C3', ['input #a1b2c3']]);
  // Deletes the 'A' and puts 'f' in its place. The caret must stay at 2, behind the new digit, and
  // not jump to the end.
  await userEvent.keyboard('{Home}{ArrowRight}{Delete}f');
  expect([picker.value, hex().selectionStart]).toEqual(['#f1b2c3', 2]);
  // Five digits are left, so leaving the field brings back the last colour.
  await userEvent.keyboard('{Delete}{Tab}');
  expect(hex().value, 'a code that names no colour').toBe('#F1B2C3');
});

test('channels are held to their scale, and show each other', async () => {
  const picker = add('<custom-colour-picker value="#102030"></custom-colour-picker>');
  await userEvent.click(picker);
  const [slider, number] = ['.slider', '.slider-value'].map((kind) => inPanel<HTMLInputElement>(`${kind}[data-channel=g]`)) as [
    HTMLInputElement,
    HTMLInputElement,
  ];
  await userEvent.fill(number, '300');
  expect([picker.value, slider.value, number.value]).toEqual(['#10ff30', '255', '255']);
  // An empty field counts as 0, and shows it.
  await userEvent.clear(number);
  expect([picker.value, slider.value, number.value]).toEqual(['#100030', '0', '0']);
  // Goes back from the number to its slider, where one arrow press adds 1 to the green channel.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}{ArrowRight}');
  expect([picker.value, number.value]).toEqual(['#100130', '1']);
});

test('a ready colour is one change, by keyboard too, and closes the panel', async () => {
  const picker = add('<custom-colour-picker></custom-colour-picker><button>Next</button>');
  const heard = listen(picker);
  // Shift and Tab lead from the code round to the swatches, where white is the stop. The arrows
  // then go to index 1, End to 7 and ArrowLeft to 6, the negative red.
  await userEvent.keyboard('{Tab}{Enter}{Shift>}{Tab}{/Shift}{ArrowRight}{End}{ArrowLeft}{Enter}');
  expect([picker.value, heard, picker.isPanelOpen()]).toEqual(['#d94a4e', ['change #d94a4e'], false]);
  // The focus has returned to the trigger, so Enter opens the panel again. The second Enter, in
  // the code field, closes it.
  await userEvent.keyboard('{Enter}0ca{Enter}');
  expect([picker.value, picker.isPanelOpen()]).toEqual(['#00ccaa', false]);
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement!.textContent).toBe('Next');
});

test('one panel is open at a time, until a press elsewhere, Escape, or its picker is disabled or gone', async () => {
  const first = add('<custom-colour-picker></custom-colour-picker>');
  const second = add('<custom-colour-picker style="margin-top: 400px"></custom-colour-picker>');
  // The second click of a double click must not toggle the panel shut.
  await userEvent.dblClick(first);
  expect([first.isPanelOpen(), layer().activeElement]).toEqual([true, hex()]);
  // Starts with the second picker open, whatever the step before did, and tells whether it is
  // still open after the act.
  const isOpenAfter = async (act: () => unknown) => {
    second.openPanel();
    expect([first.isPanelOpen(), second.isPanelOpen()]).toEqual([false, true]);
    await act();
    return second.isPanelOpen();
  };
  expect(await isOpenAfter(() => userEvent.click(inPanel('.panel-swatch')))).toBe(true);
  expect(await isOpenAfter(() => userEvent.keyboard('{Escape}'))).toBe(false);
  expect(await isOpenAfter(() => userEvent.click(stage, { position: { x: 5, y: 5 } }))).toBe(false);
  expect(await isOpenAfter(() => second.remove())).toBe(false);
  // Back into the document, as a picker outside it refuses to open.
  stage.append(second);
  expect(await isOpenAfter(() => (second.disabled = true))).toBe(false);
  expect([layer().childElementCount, CustomColourPicker.activePicker]).toEqual([0, null]);
});
