/*
 * Holds the table of modifier shortcuts: what is typed, what the page and the user's settings must
 * offer, and the action that follows. Many actions only emit a topic on EventBus, so the table
 * needn't know the tool behind it; others click a button, set a select or hand over to the
 * planning toggles. Entries may share a key, and are then told apart by shift and condition. The
 * guide for the user is made from the same entries, so a change here shows there too.
 */
import type { CustomSelect } from '#containers/shared-ui/select/customSelect';
import { EditedRow } from '#containers/transaction/editing/editedRow';
import { isEditingField } from '#core/elements/field';
import { EventBus } from '#core/eventBus';
import { yearFromSuffix } from '#core/state/selections';
import type { InterfaceSwitch } from '#core/state/userState';
import { ALL_YEARS } from '#domain/ledger/query';
import type { Layer } from './inSight';
import { togglePlanningExpand, togglePlanningPreview } from './planningToggles';
import type { ShortcutGuideRow } from './shortcutGuide';

/** Keys that do something while the platform's modifier is held. */
export interface ShortcutEntry {
  /** How the settings tell of it; its keys follow from the entry where they aren't given. */
  guide: Omit<ShortcutGuideRow, 'keys'> & Partial<Pick<ShortcutGuideRow, 'keys'>>;
  /** What is typed, in lower case and without a break: "b", "barrowdown", "10". */
  key: readonly string[];
  /** The keys follow from the years that the ledger has. */
  keyType?: 'year';
  /**
   * Parts entries that share a key: "f" searches, "f" with Shift filters. The guide adds Shift to
   * the keys it shows.
   */
  shift?: boolean;
  /** What must be in the page for the entry to lead anywhere: it sleeps until then. */
  needs: string;
  /**
   * The flag in UserState.INTERFACE that has to be on. Without one, only the page decides whether
   * the entry is in place.
   */
  interfaceSwitch?: InterfaceSwitch;
  /** Where it leads to, if not into the workspace itself. */
  layer?: Layer;
  /** Whether it holds at this moment. */
  condition?: () => boolean;
  /**
   * Gets what was typed. Only the month and year entries read it, as they stand for more than one
   * key.
   */
  action: (keys: string) => void;
}

/**
 * Merges two topics into the bus's own list; void says that they carry no payload.
 */
declare module '#core/eventBus' {
  interface Topics {
    'Shortcut:SaveEdit': void;
    'Shortcut:ToggleBulk': void;
  }
}

/**
 * ":defined" matches a custom element only once its class is registered, so a bare tag in the page
 * isn't enough to wake an entry.
 */
const entryPanel = 'input-ledger-container:defined';
/**
 * The settings layer keeps these keys at work while the workspace is inert, though not below an
 * open dialog.
 */
const settings = { needs: 'settings-container:defined', layer: 'settings' } as const;
const toolBar = 'tool-bar-container:defined';
/**
 * Spread into each budget entry, so that all of them fall asleep together when the switch goes
 * off.
 */
const budgets = { needs: 'budget-container:defined', interfaceSwitch: 'BUDGETS' } as const;
const loans = { needs: 'loans-container:defined', interfaceSwitch: 'LOANS' } as const;

const toggleEntry = (mode: string) => () => EventBus.emit('Shortcut:ToggleTransInputs', mode);
/**
 * Looks the button up at the moment of the press, so it may be rendered long after this table is
 * made. Without the button nothing happens.
 */
const press = (id: string) => () => document.getElementById(id)?.click();
/**
 * The texts "0" to "12". As "1" also begins "10", "11" and "12", it has to wait until the modifier
 * is let go, whereas "12" acts at once.
 */
const months = Array.from({ length: 13 }, (_, month) => String(month));

const isFree = () => !isEditingField();
/**
 * A function rather than a value, since the edited row changes while the table stays.
 */
const isRowEdited = () => EditedRow.current !== null;

/**
 * Sets the select to this one value and hands it back for what the caller still has to do. If the
 * page has no such select, nothing is set and the result is null.
 */
function choose(id: string, value: number): CustomSelect | null {
  const select = document.querySelector<CustomSelect>(`custom-select#${id}`);
  select?.setValue([value]);
  return select;
}

/**
 * Sets the select and emits the topic as two separate steps: "12" is set as the number 12 but
 * emitted as the text "12". The topic goes out even when the select is absent.
 */
function chooseMonth(month: string): void {
  choose('monthSelectSpending', Number(month));
  EventBus.emit('Shortcut:SpendingMonth', month);
}

function chooseYear(suffix: string): void {
  // "00" is taken out first, so it isn't read as the suffix of a single year.
  const year = suffix === '00' ? ALL_YEARS : yearFromSuffix(suffix);
  // A suffix that gives no year changes nothing. Otherwise the change event is sent by hand after
  // the value is set, and it bubbles, so listeners further up hear it as well. The order matters:
  // a listener that reads the select must find the new year.
  if (year !== null) choose('selectYear', year)?.dispatchEvent(new Event('change', { bubbles: true }));
}

/** The first that matches holds. */
export const ShortcutTable: readonly ShortcutEntry[] = [
  {
    guide: { group: 'transactions', title: 'Income', description: 'Open or close Manual Input in Income mode.' },
    key: ['i'],
    needs: entryPanel,
    action: toggleEntry('income'),
  },
  {
    guide: { group: 'transactions', title: 'Spending', description: 'Open or close Manual Input in Spending mode.' },
    key: ['t'],
    needs: entryPanel,
    action: toggleEntry('spending'),
  },
  {
    guide: { group: 'transactions', title: 'Loan Repayment', description: 'Open or close Manual Input in Loan Repayment mode.' },
    key: ['g'],
    needs: entryPanel,
    action: toggleEntry('loanRepay'),
  },
  {
    guide: { group: 'transactions', title: 'Credit Repayment', description: 'Open or close Manual Input in Credit Repayment mode.' },
    key: ['u'],
    needs: entryPanel,
    action: toggleEntry('creditRepay'),
  },
  {
    guide: { group: 'transactions', title: 'Rava Devi', description: 'Open or close Manual Input in Rava Devi mode.' },
    key: ['r'],
    needs: entryPanel,
    action: toggleEntry('restEasy'),
  },
  {
    guide: { group: 'transactions', title: 'Bulk Edit', description: 'Open or close Bulk Edit.' },
    key: ['n'],
    needs: 'bulk-edit-container:defined',
    layer: 'dialog',
    // The dialog layer counts as in sight even when a backdrop is open, so the same key can still
    // reach this toggle from within a dialog.
    action: () => EventBus.emit('Shortcut:ToggleBulk'),
  },
  {
    guide: { group: 'transactions', title: 'Bulk Import', description: 'Open the CSV import workspace.' },
    key: ['n'],
    shift: true,
    needs: 'bulk-import-container:defined',
    layer: 'dialog',
    action: () => EventBus.emit('Bulk:OpenImport'),
  },
  {
    guide: { group: 'navigation', title: 'Search', description: 'Search your transactions.' },
    key: ['f'],
    needs: toolBar,
    action: () => EventBus.emit('Shortcut:searchTransaction'),
  },
  {
    guide: { group: 'navigation', title: 'Filters', description: 'Filter your transactions.' },
    key: ['f'],
    shift: true,
    needs: toolBar,
    action: () => EventBus.emit('Shortcut:filterTransaction'),
  },
  {
    guide: {
      group: 'navigation',
      title: 'Recent Changes',
      description: 'Review recent changes when you are not editing a field.',
    },
    key: ['e'],
    needs: 'recent-changes-container:defined',
    layer: 'dialog',
    condition: isFree,
    action: press('openRecentChanges'),
  },
  {
    guide: {
      group: 'navigation',
      title: 'Monthly Report',
      description: 'Open the monthly report when you are not editing a field.',
    },
    key: ['j'],
    needs: 'monthly-report-container:defined',
    layer: 'dialog',
    condition: isFree,
    action: press('openMonthlyReport'),
  },
  {
    guide: { group: 'navigation', title: 'Help', description: 'Open Help in Settings.' },
    key: ['k'],
    ...settings,
    action: () => EventBus.emit('Settings:OpenTab', { tab: 'help' }),
  },
  {
    guide: { group: 'navigation', title: 'Settings', description: 'Open Settings.' },
    key: ['o'],
    ...settings,
    action: press('settings'),
  },
  {
    guide: { group: 'navigation', title: 'Bug Report', description: 'Open Bug Report in Settings.' },
    key: ['p'],
    ...settings,
    action: () => EventBus.emit('Settings:OpenTab', { tab: 'bug-report' }),
  },
  {
    guide: { group: 'navigation', title: 'Bank Activity', description: 'Review transactions from your connected banks.' },
    key: ['g'],
    shift: true,
    needs: '#bankSyncReviewPanel',
    action: () => EventBus.emit('BankSync:OpenReview', undefined),
  },
  {
    guide: { group: 'planning', title: 'Budget preview', description: 'Show Budgets, or collapse its expanded workspace.' },
    key: ['b'],
    ...budgets,
    // When the tool bar is already in the mode "budget-expanded", this emits the collapse instead
    // of the preview.
    action: () => togglePlanningPreview('budget'),
  },
  {
    guide: { group: 'planning', title: 'Expand Budgets', description: 'Expand or collapse the budget workspace.' },
    key: ['b'],
    shift: true,
    ...budgets,
    // What goes out depends on where the tool bar stands: an expanded budget collapses, an
    // expanded loan workspace is taken over and closed a little later, and otherwise the budget is
    // expanded, with its preview emitted first if that isn't visible.
    action: () => togglePlanningExpand('budget'),
  },
  {
    guide: {
      group: 'planning',
      title: 'Collapse Budgets',
      description: 'Hold the modifier and press B, then the down arrow.',
      keys: ['mod', 'B', 'then', 'ArrowDown'],
    },
    key: ['barrowdown'],
    ...budgets,
    // Since "b" begins "barrowdown", a plain "b" waits for the modifier to be let go. With the
    // arrow typed after it, this entry acts at once and no preview is emitted.
    action: () => EventBus.emit('Budget:CollapseRequested'),
  },
  {
    guide: { group: 'planning', title: 'Loan preview', description: 'Show Loans, or collapse its expanded workspace.' },
    key: ['l'],
    ...loans,
    action: () => togglePlanningPreview('loans'),
  },
  {
    guide: { group: 'planning', title: 'Expand Loans', description: 'Expand or collapse the loan workspace.' },
    key: ['l'],
    shift: true,
    ...loans,
    action: () => togglePlanningExpand('loans'),
  },
  {
    guide: {
      group: 'planning',
      title: 'Collapse Loans',
      description: 'Hold the modifier and press L, then the down arrow.',
      keys: ['mod', 'L', 'then', 'ArrowDown'],
    },
    key: ['larrowdown'],
    ...loans,
    // Emits the collapse without a look at the tool bar's mode, unlike the toggles above.
    action: () => EventBus.emit('Loans:CollapseRequested'),
  },
  {
    guide: { group: 'planning', title: 'Sinking Funds', description: 'Show Sinking Funds when no row edit or text field is active.' },
    key: ['s'],
    needs: 'sinking-fund-container:defined',
    interfaceSwitch: 'SINKING_FUND',
    // Never holds together with the condition of the save entry, which has the same key. While a
    // row is edited, "s" saves; in a text field with no row edited, neither entry holds and "s"
    // does nothing; otherwise it shows Sinking Funds.
    condition: () => !isRowEdited() && !isEditingField(),
    action: () => EventBus.emit('Shortcut:PreviewSinkingFund'),
  },
  {
    guide: { group: 'planning', title: 'Gaussian', description: 'Show Gaussian when you are not editing a field.' },
    key: ['1'],
    shift: true,
    needs: '#showGaussianBtn',
    interfaceSwitch: 'GAUSSIAN_GRAPH',
    condition: isFree,
    // Shift is what keeps this apart from the month entry, which takes the same digit without it.
    action: () => EventBus.emit('Shortcut:PreviewGaussian'),
  },
  {
    guide: { group: 'planning', title: 'Heatmap', description: 'Show Heatmap when you are not editing a field.' },
    key: ['2'],
    shift: true,
    needs: '#showDayGraphBtn',
    interfaceSwitch: 'DAY_GRAPH',
    condition: isFree,
    action: () => EventBus.emit('Shortcut:PreviewHeatmap'),
  },
  {
    guide: {
      group: 'transactions',
      title: 'Save row edit',
      description: 'Save the active transaction row edit. This takes priority over Sinking Funds.',
    },
    key: ['s'],
    needs: 'transaction-container:defined',
    condition: isRowEdited,
    // Asks only for an edited row, not for the focus, so that saving works while the user is still
    // typing in a field.
    action: () => EventBus.emit('Shortcut:SaveEdit'),
  },
  {
    guide: {
      group: 'dates',
      title: 'Choose a month',
      description:
        'Use 1 for January through 12 for December, or 0 for all months. Hold the modifier while typing both digits for 10, 11 or 12.',
      keys: ['mod', '1 to 12 / 0'],
    },
    key: months,
    needs: toolBar,
    action: chooseMonth,
  },
  {
    guide: {
      group: 'dates',
      title: 'Choose a year',
      description:
        'Type the last two digits of an available year, such as 26 for 2026. The suffix must be greater than 12. Use 00 for all years.',
      keys: ['mod', 'YY / 00'],
    },
    key: [],
    keyType: 'year',
    needs: '#selectYear',
    action: chooseYear,
  },
];
