import type { SettingsDraft } from './settingsDraft';

type Group = 'interface' | 'notifications';

const switchesOf = (selector: string) => document.querySelectorAll<HTMLInputElement>(selector);
const statesOf = (draft: SettingsDraft, group: Group) => draft.settings[group] as Record<string, boolean>;

/** Switches that say with `data-setting` which of a group's settings they stand for. */
export function attachSwitches(selector: string, draft: SettingsDraft, group: Group): void {
  for (const field of switchesOf(selector))
    field.addEventListener('change', () => draft.edit(() => (statesOf(draft, group)[field.dataset.setting!] = field.checked)));
}

export function renderSwitches(selector: string, draft: SettingsDraft, group: Group): void {
  for (const field of switchesOf(selector)) field.checked = statesOf(draft, group)[field.dataset.setting!];
}
