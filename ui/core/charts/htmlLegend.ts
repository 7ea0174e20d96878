import type { Chart, Plugin } from 'chart.js';
import { UiElement } from '../elements/element';
import {
  ChartLegendTemplates,
  groupToOpen,
  legendColour,
  legendEntries,
  legendGroups,
  type LegendEntry,
  type LegendGroup,
} from './legendItems';

let pattern: HTMLButtonElement | undefined;

/** Ten years of months are copied much quicker than they are written. */
function blankButton(): HTMLButtonElement {
  pattern ??= UiElement.createElement('button')
    .addClass('customLegendItems')
    .html(ChartLegendTemplates.legends({ text: '' })).el!;
  return pattern.cloneNode(true) as HTMLButtonElement;
}

function entryButton(chart: Chart, { index }: LegendEntry, text: string): HTMLButtonElement {
  const button = blankButton();
  button.querySelector('.customLegendLabel')!.textContent = text;
  button.type = 'button';
  button.dataset.index = String(index);
  button.title = text;
  button.ariaLabel = text;
  button.onclick = () => {
    // A lock takes the pointer away, but not the keyboard.
    if (button.ariaDisabled === 'true') return;
    chart.setDatasetVisibility(index, !chart.isDatasetVisible(index));
    chart.update();
  };
  return button;
}

function part<Tag extends 'button' | 'div' | 'span'>(tag: Tag, name: string, ...content: (string | Node)[]): HTMLElementTagNameMap[Tag] {
  const el = document.createElement(tag);
  el.className = name;
  el.append(...content);
  return el;
}

function groupSection(chart: Chart, { name, title, entries }: LegendGroup, openGroups: Set<string>): HTMLElement {
  const toggle = part('button', '');
  toggle.type = 'button';
  toggle.title = 'Toggle year visibility';
  toggle.onclick = () => {
    const isShown = entries.some(({ index }) => chart.isDatasetVisible(index));
    for (const { index } of entries) chart.setDatasetVisibility(index, !isShown);
    chart.update('none');
  };

  const buttons = entries.map((entry) => entryButton(chart, entry, entry.dataset.legendLabel || entry.text));
  const items = part('div', 'legendGroupItems', ...buttons);
  const heading = [part('span', 'legendGroupTitle', title), part('span', 'legendGroupCount', String(entries.length))];
  const opener = part('button', 'legendGroupSummary', ...heading);
  opener.type = 'button';
  const show = () => {
    items.hidden = !openGroups.has(name);
    opener.ariaExpanded = String(!items.hidden);
  };
  opener.onclick = () => {
    if (!openGroups.delete(name)) openGroups.add(name);
    show();
  };
  show();
  const section = part('div', '', opener, toggle, items);
  section.dataset.group = name;
  return section;
}

const states = {
  All: { text: 'ALL', sectionClass: '' },
  Mix: { text: 'MIX', sectionClass: 'legendGroupMixed' },
  Off: { text: 'OFF', sectionClass: 'legendGroupHidden' },
};

function showGroupState(section: HTMLElement, shown: number, count: number): void {
  const state = shown === 0 ? 'Off' : shown === count ? 'All' : 'Mix';
  const toggle = section.querySelector('.legendGroupSummary + button')!;
  section.className = `legendGroup ${states[state].sectionClass}`.trim();
  toggle.className = `legendGroupState legendGroupState${state}`;
  toggle.textContent = states[state].text;
}

function showEntryState(button: HTMLElement, { dataset }: LegendEntry, colour: string, isShown: boolean): void {
  button.classList.toggle('customLegendItemsDashed', 'borderDash' in dataset);
  button.style.setProperty('--legend-colour', colour);
  button.ariaPressed = String(isShown);
  button.classList.toggle('customLegendItemsHidden', !isShown);
}

/** Puts new controls after those that the page keeps in its legend; these stay as they are, with the focus they may have. */
function fill(container: HTMLElement, controls: HTMLElement[]): void {
  const kept = [...container.querySelectorAll('[data-legend_action]')];
  if (kept.some((el) => el.parentElement !== container)) container.prepend(...kept);
  for (const node of [...container.childNodes]) if (!kept.includes(node as Element)) node.remove();
  container.append(...controls);
}

/** The legend as buttons in an element of the page. The plugin remembers which groups the user opened. */
export function htmlLegend(containerId: string): Plugin {
  const openGroups = new Set<string>();
  let controls: HTMLElement[] = [];
  let drawnShape = '';

  const draw = (chart: Chart, container: HTMLElement, entries: readonly LegendEntry[]) => {
    const groups = legendGroups(entries);
    if (groups && !groups.some(({ name }) => openGroups.has(name))) {
      const name = groupToOpen(groups);
      if (name) openGroups.add(name);
    }
    controls = groups
      ? groups.map((group) => groupSection(chart, group, openGroups))
      : entries.map((entry) => entryButton(chart, entry, entry.text));
    container.classList.toggle('legendGrouped', groups !== null);
    fill(container, controls);
  };

  /** True when it has other controls than before. */
  const follow = (chart: Chart, container: HTMLElement, entries: readonly LegendEntry[]): boolean => {
    const shape = JSON.stringify(entries.map(({ index, text, dataset }) => [index, text, dataset.legendLabel, dataset.legendGroup]));
    // Controls that only change their state stay, and with them the focus, open groups and transitions.
    const isDrawn = shape === drawnShape && controls.every((el) => el.parentElement === container);
    if (!isDrawn) draw(chart, container, entries);
    drawnShape = shape;
    for (const { name, entries: members } of legendGroups(entries) ?? []) {
      const shown = members.filter(({ index }) => chart.isDatasetVisible(index)).length;
      showGroupState(container.querySelector(`[data-group="${CSS.escape(name)}"]`)!, shown, members.length);
    }
    return !isDrawn;
  };

  let updates = 0;

  return {
    id: 'htmlLegend',
    beforeInit(chart) {
      const container = document.getElementById(containerId);
      if (container) follow(chart, container, legendEntries(chart));
    },
    /** A legend of other lines leaves the chart another room: known first, the chart is drawn once and never jumps. */
    beforeUpdate(chart) {
      const update = ++updates;
      const container = document.getElementById(containerId);
      if (container && follow(chart, container, legendEntries(chart)) && chart.canvas.checkVisibility()) chart.resize();
      // A new size has brought all up to date.
      return update === updates;
    },
    afterUpdate(chart) {
      const buttons = document.getElementById(containerId)?.querySelectorAll<HTMLElement>('[data-index]') ?? [];
      const entries = new Map(legendEntries(chart).map((entry) => [String(entry.index), entry]));
      for (const button of buttons) {
        const entry = entries.get(button.dataset.index!)!;
        showEntryState(button, entry, legendColour(chart, entry), chart.isDatasetVisible(entry.index));
      }
    },
  };
}
