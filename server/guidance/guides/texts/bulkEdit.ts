import type { Guide } from '../guide';

export const bulkEdit: Guide = {
  id: 'bulkEdit',
  title: 'Bulk Edit',
  text: `
    <p>Bulk Edit changes or deletes many payments at once. You see every one of them before anything happens.</p>
    <h2>Open it</h2>
    <p>Choose <strong>Edit</strong> under <strong>Ledger</strong> in the tool bar, or press <kbd>Ctrl</kbd> <kbd>N</kbd>. You can drag the window aside to look at the ledger.</p>`,
  topics: [
    {
      id: 'bulkEditSelectionRules',
      title: 'Selection',
      text: `
        <p>Say which payments you mean: their kind and period, and their present merchant, category, card or region.</p>
        <h2>How far it reaches</h2>
        <p>The scope decides whether all payments count, those in the current view, or those between two dates. The number below <strong>Preview</strong> follows every choice.</p>`,
    },
    {
      id: 'bulkEditChangeSet',
      title: 'Change Set',
      text: `
        <p>Say what becomes of the selected payments. Fill in only what should change: everything else stays as it is.</p>
        <h2>Example</h2>
        <p>To move all payments at one shop into another category, choose the shop above and the new category here.</p>`,
    },
    {
      id: 'bulkEditDeleteGuard',
      title: 'Delete Many Payments',
      text: `
        <p>Deleting can’t be undone, so Lumeto asks you to tick a box first. Look at the matched rows before you do.</p>`,
    },
    {
      id: 'bulkEditPreview',
      title: 'Preview',
      text: `
        <p>The preview counts the payments that match and adds up their amounts. If either surprises you, narrow the selection.</p>`,
    },
    {
      id: 'bulkEditMatchedRows',
      title: 'Matched Rows',
      text: `
        <p>These are the payments that will change. Scroll through them to be sure that nothing is among them by mistake.</p>`,
    },
    {
      id: 'bulkEditExecution',
      title: 'Apply the Change',
      text: `
        <p>The button changes or deletes exactly the payments that were counted. The line beside it says how it went.</p>
        <h2>If something is missing</h2>
        <p>The same line tells you what to choose first. If no answer comes, look at your ledger before you try again.</p>`,
    },
  ],
};
