import { EventBus } from '#core/eventBus';

const panels = {
  budget: {
    collapse: 'Budget:CollapseRequested',
    expand: 'Shortcut:ExpandBudget',
    preview: 'Shortcut:PreviewBudget',
    mode: 'budget-expanded',
    host: 'budgetPreviewHost',
  },
  loans: {
    collapse: 'Loans:CollapseRequested',
    expand: 'Shortcut:ExpandLoans',
    preview: 'Shortcut:PreviewLoans',
    mode: 'loans-expanded',
    host: 'loansPreviewHost',
  },
} as const;

type PanelName = keyof typeof panels;

/** Until the workspace that takes over has opened. */
const settleMs = 430;

const toolbarMode = (): string => document.getElementById('toolBarContainer')?.dataset.toolbar_mode ?? 'default';

/** Closes the workspace that another one has taken the place of, without touching the tool bar again. */
function settle(before: string): void {
  const left = Object.values(panels).find(({ mode }) => mode === before);
  if (!left) return;
  window.setTimeout(() => {
    if (toolbarMode() !== before) EventBus.emit(left.collapse, { syncToolbarContext: false });
  }, settleMs);
}

/** Shows a planning tool, or brings it back to its place when it is expanded. */
export function togglePlanningPreview(name: PanelName): void {
  const before = toolbarMode();
  const { mode, collapse, preview } = panels[name];
  if (before === mode) return EventBus.emit(collapse);
  EventBus.emit(preview);
  settle(before);
}

/** Expands a planning tool over the workspace, or collapses it. */
export function togglePlanningExpand(name: PanelName): void {
  const before = toolbarMode();
  const { mode, collapse, preview, expand, host } = panels[name];
  if (before === mode) return EventBus.emit(collapse);
  if (Object.values(panels).some((panel) => panel.mode === before)) {
    EventBus.emit(preview, { skipDefaultToolbarContext: true });
    EventBus.emit(expand, { syncToolbarContext: false });
    EventBus.emit('ToolBar:Context', { mode, view: name });
  } else if (document.getElementById(host)?.checkVisibility()) {
    EventBus.emit(expand);
  } else {
    EventBus.emit(preview, { skipDefaultToolbarContext: true });
    EventBus.emit(expand, { animate: false });
  }
  settle(before);
}
