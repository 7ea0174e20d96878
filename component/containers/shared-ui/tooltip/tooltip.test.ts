/*
 * Runs one tooltip service in a real browser page and reads back what the user would see. A test
 * mounts its markup in a fresh stage, moves the pointer, the focus or an attribute, and compares
 * the visible texts. After each test the stage is removed, and no tooltip element may be left,
 * shown or hidden. The two tables at the end need no stage: they call the shortcut formatter and
 * the placement calculation directly.
 */
import { afterEach, beforeAll, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { UserState } from '#core/state/userState';
import '../../../../ui/styles/main.css';
import { Tooltip } from './tooltip';
import { formatShortcut } from './tooltipContent';
import { positionTooltip } from './tooltipPlacement';

/**
 * Shared by all tests, since the service keeps its observer and its active target for the whole
 * page, not for each instance.
 */
const tooltips = new Tooltip();
/**
 * Mutation observers report in microtasks, so a timer fires only after the service has followed
 * the last change to the page.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
/**
 * `innerText` gives the text as it is rendered: line breaks become single spaces here, and an
 * eyebrow of "Row" is read as "ROW".
 */
const shown = () =>
  [...document.querySelectorAll<HTMLElement>('.uiTooltip[data-visible]')].map((tooltip) => tooltip.innerText.replace(/\s+/g, ' '));

/**
 * Returns the elements that have an id, in document order, so a test must destructure them in the
 * order of its markup.
 */
async function show(markup: string): Promise<HTMLElement[]> {
  const stage = document.createElement('main');
  stage.style.cssText = 'position: fixed; inset: 0; padding: 20px; display: flex; gap: 20px; align-items: start';
  stage.innerHTML = markup;
  document.body.append(stage);
  await settled();
  return [...stage.querySelectorAll<HTMLElement>('[id]')];
}

beforeAll(async () => {
  document.documentElement.dataset.theme = 'dark';
  await page.viewport(800, 600);
  tooltips.onInit();
});
// The preference goes back to null, which counts as on because only false turns tooltips off.
// Removing the stage makes the observer clear its targets, hence the wait before counting.
afterEach(async () => {
  UserState.INTERFACE.TOOLTIPS = null;
  document.querySelector('main')?.remove();
  await settled();
  expect(document.querySelectorAll('.uiTooltip'), 'a tooltip goes with its target').toHaveLength(0);
});

test('shows what the markup declares, one at a time, the innermost first', async () => {
  // The first button declares both kinds of title, and `data-tooltip-title` wins over "Plain". The
  // escaped description must come out as the characters <b>, not as an element.
  const [first, outer, inner] = await show(`
    <button id="first" data-tooltip="Plain" data-tooltip-title="Save" data-tooltip-eyebrow="Row" data-tooltip-shortcut="mod+S" data-tooltip-description="&lt;b&gt;">Save</button>
    <div id="outer" data-tooltip="Outer" style="padding: 20px"><button id="inner" data-tooltip="Inner">Inner</button></div>`);
  await userEvent.hover(first!);
  expect(shown()).toEqual([`ROW Save ${formatShortcut('mod+S')} <b>`]);
  await userEvent.hover(inner!);
  expect(shown()).toEqual(['Inner']);
  // Four pixels in is still within the padding of 20, so the pointer is on the outer target and
  // not on the button inside it.
  await userEvent.hover(outer!, { position: { x: 4, y: 4 } });
  expect(shown()).toEqual(['Outer']);
  // The description stays linked after the tooltip is hidden, because hiding removes only the
  // visible mark.
  expect(document.getElementById(first!.getAttribute('aria-describedby')!)?.textContent).toContain('Save');
});

test('a click hides the tooltip until the pointer has been away', async () => {
  const [button, other] = await show('<button id="button" data-tooltip="Search">Search</button><p id="other">Elsewhere</p>');
  await userEvent.click(button!);
  // Another spot on the same button: the pointer hasn't left it, so the click still silences the
  // tooltip.
  await userEvent.hover(button!, { position: { x: 3, y: 3 } });
  expect(shown()).toEqual([]);
  await userEvent.hover(other!);
  await userEvent.hover(button!);
  expect(shown()).toEqual(['Search']);
  await userEvent.hover(other!);
  expect(shown(), 'the button still has the focus').toEqual([]);
});

test('shows for the keyboard too, and until the focus leaves', async () => {
  const [button, other] = await show('<button id="button" data-tooltip="Search">Search</button><button id="other">Next</button>');
  // Puts the pointer on the other button first, so that only the keyboard can be the reason for
  // the tooltip.
  await userEvent.hover(other!);
  await userEvent.tab();
  expect(shown()).toEqual(['Search']);
  await userEvent.hover(button!);
  await userEvent.hover(other!);
  expect(shown(), 'the pointer left, the focus did not').toEqual(['Search']);
  other!.focus();
  await settled();
  expect(shown()).toEqual([]);
});

test('doesn’t show where the focus went by itself after a click', async () => {
  const [button, opener] = await show('<button id="button">Close</button><button id="opener" data-tooltip="Open">Open</button>');
  button!.addEventListener('click', () => opener!.focus());
  await userEvent.click(button!);
  expect(document.activeElement).toBe(opener);
  expect(shown()).toEqual([]);
});

test('doesn’t show where the focus came back by itself after a key', async () => {
  const [button, opener] = await show('<button id="button">Close</button><button id="opener" data-tooltip="Open">Open</button>');
  // Escape isn't among the keys that move the focus, so the opener stays quiet although the focus
  // arrives during a key press.
  button!.addEventListener('keydown', ({ key }) => key === 'Escape' && opener!.focus());
  button!.focus();
  await userEvent.keyboard('{Escape}');
  expect([document.activeElement, shown()]).toEqual([opener, []]);
});

test('follows its target’s texts while it shows', async () => {
  const [sync] = await show('<button id="sync" data-tooltip-title="Next sync in 2 min" aria-describedby="note">Sync</button>');
  await userEvent.hover(sync!);
  sync!.dataset.tooltipTitle = 'Next sync in 1 min';
  await settled();
  expect(shown()).toEqual(['Next sync in 1 min']);
  // A blank title counts as none. The tooltip is cleared, and the target gets back exactly the
  // description and the class it had before.
  sync!.dataset.tooltipTitle = ' ';
  await settled();
  expect([shown(), sync!.getAttribute('aria-describedby'), sync!.className]).toEqual([[], 'note', '']);
});

test('a disabled button can say why it is', async () => {
  const [button] = await show('<button id="button" class="button" data-tooltip="Choose a card first" disabled>Save</button>');
  await userEvent.hover(button!, { force: true });
  expect(shown()).toEqual(['Choose a card first']);
});

test('users who turned tooltips off see those only that insist', async () => {
  const [plain, insisting] = await show(
    '<button id="plain" data-tooltip="Plain">Plain</button><button id="insisting" data-tooltip="Market closed" ignoreToggle="false">Market</button>',
  );
  // Set after the markup was taken up, so both tooltips exist already and the preference has to be
  // checked again on showing. The second button insists by merely having the attribute: its value
  // "false" doesn't matter.
  UserState.INTERFACE.TOOLTIPS = false;
  await userEvent.hover(plain!);
  expect(shown()).toEqual([]);
  await userEvent.hover(insisting!);
  expect(shown()).toEqual(['Market closed']);
});

test('code declares a tooltip with the same attributes', async () => {
  const [button] = await show('<button id="button">Search</button>');
  tooltips.setTooltip(button!, { title: ' Search ', position: 'top', ignoreToggle: true });
  // Texts are written trimmed. `ignoreToggle` becomes an attribute without the data prefix and so
  // doesn't appear in the dataset.
  expect({ ...button!.dataset }).toEqual({ tooltipTitle: 'Search', tooltipPosition: 'top' });
  await userEvent.hover(button!);
  expect(shown()).toEqual(['Search']);
  tooltips.removeTooltip(button!);
  expect(shown()).toEqual([]);
});

// "mod" and "ctrl" share one label, so the first row holds on every platform. In the second, the
// doubled plus leaves an empty part, which is dropped.
test.each([
  ['mod+D+Click', `${formatShortcut('ctrl')} + D + Click`],
  [' shift + b ++ enter', 'Shift + B + Enter'],
])('writes %s as %s', (shortcut, text) => expect(formatShortcut(shortcut)).toBe(text));

const viewport = { width: 800, height: 600 };
const tooltip = { width: 200, height: 50 };
// The target is 40 by 20. At 300, 100 its middle is 320, so a tooltip 200 wide starts at 220, and
// its top is 120 + 12 = 132. At the left edge the middle is 20: the tooltip is held at 12, and the
// arrow's 20 - 12 = 8 is raised to 14. At 760 the arrow's 780 - 588 = 192 is cut to 200 - 14 =
// 186.
test.each([
  ['below its target', [300, 100], 'bottom', { side: 'bottom', left: 220, top: 132, arrowAt: 100 }],
  ['above when asked to', [300, 100], 'top', { side: 'top', top: 38 }],
  ['below when there is no room above', [300, 40], 'top', { side: 'bottom', top: 72 }],
  ['clear of its target near the top', [300, 70], 'top', { side: 'bottom', top: 102 }],
  ['at the left when asked to', [300, 100], 'left', { side: 'left', left: 88, top: 85, arrowAt: 25 }],
  ['below when there is no room at the left', [100, 100], 'left', { side: 'bottom' }],
  ['above when there is no room below', [300, 560], 'bottom', { side: 'top', top: 498 }],
  ['inside the window, its arrow at the target', [0, 100], 'bottom', { left: 12, arrowAt: 14 }],
  ['inside the window at the right', [760, 100], 'bottom', { left: 588, arrowAt: 186 }],
] as const)('stands %s', (_rule, [left, top], preferred, placement) => {
  // Compares only the fields a row names, so each row states just what its rule decides.
  expect(positionTooltip(new DOMRect(left, top, 40, 20), tooltip, viewport, preferred)).toMatchObject(placement);
});
