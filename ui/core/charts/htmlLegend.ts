import type { Chart, Plugin } from 'chart.js';
import { UiElement } from '../elements/element';
import { entryColour, entryMarkup, groupToOpen, legendEntries, legendGroups, type LegendEntry, type LegendGroup } from './legendItems';

function entryButton(chart: Chart, entry: LegendEntry, label: string): HTMLButtonElement {
  const { index, item } = entry;
  const button = UiElement.createElement('button').addClass('customLegendItems').html(entryMarkup(label)).el!;
  button.type = 'button';
  button.dataset.index = String(index);
  button.title = label;
  button.ariaLabel = label;
  button.style.setProperty('--legend-colour', entryColour(entry));
  const showState = (isShown: boolean) => {
    button.ariaPressed = String(isShown);
    button.classList.toggle('customLegendItemsHidden', !isShown);
  };
  showState(chart.isDatasetVisible(index) && !item.hidden);
  button.onclick = () => {
    const isShown = !chart.isDatasetVisible(index);
    chart.setDatasetVisibility(index, isShown);
    showState(isShown);
    chart.update();
  };
  return button;
}

const states = {
  All: { text: 'ALL', sectionClass: '' },
  Mix: { text: 'MIX', sectionClass: 'legendGroupMixed' },
  Off: { text: 'OFF', sectionClass: 'legendGroupHidden' },
};

function stateOf(chart: Chart, entries: readonly LegendEntry[]): keyof typeof states {
  const shown = entries.filter(({ index }) => chart.isDatasetVisible(index)).length;
  if (!shown) return 'Off';
  return shown === entries.length ? 'All' : 'Mix';
}

function part(tag: 'span' | 'summary' | 'div', name: string, ...content: (string | Node)[]): HTMLElement {
  const el = document.createElement(tag);
  el.className = name;
  el.append(...content);
  return el;
}

function groupSection(chart: Chart, { name, title, entries }: LegendGroup, openGroups: Set<string>): HTMLElement {
  const state = stateOf(chart, entries);
  const toggle = document.createElement('button');
  toggle.type = 'button';
  toggle.className = `legendGroupState legendGroupState${state}`;
  toggle.textContent = states[state].text;
  toggle.title = 'Toggle year visibility';
  toggle.onclick = (event) => {
    // Within a summary, a click would open or close the section too.
    event.preventDefault();
    for (const { index } of entries) chart.setDatasetVisibility(index, state === 'Off');
    chart.update('none');
  };

  const section = document.createElement('details');
  section.className = `legendGroup ${states[state].sectionClass}`.trim();
  section.dataset.group = name;
  section.open = openGroups.has(name);
  section.ontoggle = () => (section.open ? openGroups.add(name) : openGroups.delete(name));
  const buttons = entries.map((entry) => entryButton(chart, entry, entry.dataset.legendLabel || entry.item.text));
  const heading = [part('span', 'legendGroupTitle', title), part('span', 'legendGroupCount', String(entries.length))];
  section.append(part('summary', 'legendGroupSummary', ...heading, toggle), part('div', 'legendGroupItems', ...buttons));
  return section;
}

/** Where the keyboard is within the legend, to find the same control in the next one. */
function focusedControl(container: HTMLElement): string | null {
  const focused = document.activeElement;
  if (!(focused instanceof HTMLElement) || !container.contains(focused)) return null;
  if (focused.dataset.index) return `[data-index="${focused.dataset.index}"]`;
  const group = focused.closest<HTMLElement>('.legendGroup')?.dataset.group;
  return group ? `.legendGroup[data-group="${CSS.escape(group)}"] .${focused.classList[0]}` : null;
}

/** The legend as buttons in an element of the page. The plugin remembers which groups the user opened. */
export function htmlLegend(containerId: string): Plugin {
  const openGroups = new Set<string>();
  return {
    id: 'htmlLegend',
    afterUpdate(chart) {
      const container = document.getElementById(containerId);
      if (!container) return;
      const focus = focusedControl(container);
      const entries = legendEntries(chart);
      const groups = legendGroups(entries);
      if (groups && !groups.some(({ name }) => openGroups.has(name))) {
        const name = groupToOpen(groups);
        if (name) openGroups.add(name);
      }
      const controls = groups
        ? groups.map((group) => groupSection(chart, group, openGroups))
        : entries.map((entry) => entryButton(chart, entry, entry.item.text));
      container.classList.toggle('legendGrouped', groups !== null);
      container.replaceChildren(...container.querySelectorAll('[data-legend_action]'), ...controls);
      if (focus) container.querySelector<HTMLElement>(focus)?.focus({ preventScroll: true });
    },
  };
}
