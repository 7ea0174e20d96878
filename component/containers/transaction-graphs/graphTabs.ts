import { UserState, type InterfaceSwitch } from '#core/state/userState';

interface View {
  tab: string;
  panel: string;
  /** Shown only while this switch of the settings is on. */
  onlyFor?: InterfaceSwitch;
}

/** In the order of the tabs. */
export const views = {
  cashflow: { tab: 'showCashflowBtn', panel: 'cashflowGraphPanel' },
  restEasy: { tab: 'showRestEasyBtn', panel: 'restEasyGraphPanel' },
  gaussian: { tab: 'showGaussianBtn', panel: 'showGaussianGraph', onlyFor: 'GAUSSIAN_GRAPH' },
  heatmap: { tab: 'showDayGraphBtn', panel: 'showDayGraph', onlyFor: 'DAY_GRAPH' },
} satisfies Record<string, View>;

export type GraphView = keyof typeof views;

const names = Object.keys(views) as GraphView[];

export function isEnabled(view: unknown): view is GraphView {
  if (!names.includes(view as GraphView)) return false;
  const { onlyFor }: View = views[view as GraphView];
  return !onlyFor || Boolean(UserState.INTERFACE[onlyFor]);
}

export function markActiveTab(active: GraphView): void {
  for (const name of names) {
    const [tab, panel] = [document.getElementById(views[name].tab), document.getElementById(views[name].panel)];
    if (!tab || !panel) continue;
    const isActive = name === active;
    tab.ariaSelected = String(isActive);
    tab.tabIndex = isActive ? 0 : -1;
    tab.classList.toggle('activeButtons', isActive);
    panel.ariaHidden = String(!isActive);
    panel.inert = !isActive;
    panel.classList.toggle('isActive', isActive);
  }
}

/** The view that a key leads to from a tab; undefined for other keys. */
export function viewByKey(from: GraphView, key: string): GraphView | undefined {
  const enabled = names.filter(isEnabled);
  const next = (step: number) => enabled.at((enabled.indexOf(from) + step) % enabled.length);
  const targets: Record<string, GraphView | undefined> = {
    Home: enabled[0],
    End: enabled.at(-1),
    ArrowLeft: next(-1),
    ArrowRight: next(1),
  };
  return targets[key];
}
