import type { Chart, Plugin } from 'chart.js';
import { UiElement } from '../elements/element';
import {
  ChartLegendTemplates,
  groupToOpen,
  legendEntries,
  legendGroups,
  swatchColour,
  type LegendEntry,
  type LegendGroup,
} from './legendItems';

function entryButton(chart: Chart, { index }: LegendEntry, text: string): HTMLButtonElement {
  const button = UiElement.createElement('button').addClass('customLegendItems').html(ChartLegendTemplates.legends({ text })).el!;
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

function part(tag: 'span' | 'summary' | 'div', name: string, ...content: (string | Node)[]): HTMLElement {
  const el = document.createElement(tag);
  el.className = name;
  el.append(...content);
  return el;
}

function groupSection(chart: Chart, { name, title, entries }: LegendGroup, openGroups: Set<string>): HTMLElement {
  const toggle = document.createElement('button');
  toggle.type = 'button';
  toggle.title = 'Toggle year visibility';
  toggle.onclick = (event) => {
    // Within a summary, a click would open or close the section too.
    event.preventDefault();
    const isShown = entries.some(({ index }) => chart.isDatasetVisible(index));
    for (const { index } of entries) chart.setDatasetVisibility(index, !isShown);
    chart.update('none');
  };

  const section = document.createElement('details');
  section.dataset.group = name;
  section.open = openGroups.has(name);
  section.ontoggle = () => (section.open ? openGroups.add(name) : openGroups.delete(name));
  const buttons = entries.map((entry) => entryButton(chart, entry, entry.dataset.legendLabel || entry.item.text));
  const heading = [part('span', 'legendGroupTitle', title), part('span', 'legendGroupCount', String(entries.length))];
  section.append(part('summary', 'legendGroupSummary', ...heading, toggle), part('div', 'legendGroupItems', ...buttons));
  return section;
}

const states = {
  All: { text: 'ALL', sectionClass: '' },
  Mix: { text: 'MIX', sectionClass: 'legendGroupMixed' },
  Off: { text: 'OFF', sectionClass: 'legendGroupHidden' },
};

function showGroupState(section: HTMLElement, shown: number, count: number): void {
  const state = shown === 0 ? 'Off' : shown === count ? 'All' : 'Mix';
  const toggle = section.querySelector('summary > button')!;
  section.className = `legendGroup ${states[state].sectionClass}`.trim();
  toggle.className = `legendGroupState legendGroupState${state}`;
  toggle.textContent = states[state].text;
}

function showEntryState(button: HTMLElement, { item, dataset }: LegendEntry, isShown: boolean): void {
  const line = item.lineWidth ? item.strokeStyle : null;
  button.style.setProperty('--legend-colour', swatchColour(dataset, line, item.fillStyle));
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
      : entries.map((entry) => entryButton(chart, entry, entry.item.text));
    container.classList.toggle('legendGrouped', groups !== null);
    fill(container, controls);
  };

  return {
    id: 'htmlLegend',
    afterUpdate(chart) {
      const container = document.getElementById(containerId);
      if (!container) return;
      const entries = legendEntries(chart);
      const shape = JSON.stringify(entries.map(({ index, item, dataset }) => [index, item.text, dataset.legendLabel, dataset.legendGroup]));
      // Controls that only change their state stay, and with them the focus, open groups and transitions.
      const isDrawn = shape === drawnShape && controls.every((el) => el.parentElement === container);
      if (!isDrawn) draw(chart, container, entries);
      drawnShape = shape;

      const isShown = ({ index, item }: LegendEntry) => chart.isDatasetVisible(index) && !item.hidden;
      for (const entry of entries) showEntryState(container.querySelector(`[data-index="${entry.index}"]`)!, entry, isShown(entry));
      for (const { name, entries: members } of legendGroups(entries) ?? []) {
        const shown = members.filter(isShown).length;
        showGroupState(container.querySelector(`[data-group="${CSS.escape(name)}"]`)!, shown, members.length);
      }
    },
  };
}
