import type { Guide } from '../guide';

export const introduction: Guide = {
  id: 'documentationIntro',
  title: 'Introduction',
  text: `
    <p>Lumeto shows where your money is, where it goes and how far it will last. These guides explain every part of it.</p>
    <h2>Getting started: your first steps</h2>
    <p>Take a <a href="#docs/productTour">tour</a>. Then <a href="#docs/manualEntry">add your payments</a> by hand, <a href="#docs/bulkImport">import a file</a> from your bank, or <a href="#docs/settingsServices">link it</a>.</p>
    <h2>Find your way</h2>
    <ul>
      <li>The top of the window shows your investments, and below them four figures: net worth, main account, portfolio and Rava Devi, your reserve.</li>
      <li>The <a href="#docs/transactionLedger">ledger</a> lists every payment.</li>
      <li><a href="#docs/transactionGraphsParent">Graphs</a> show how your money moves. Below them you plan <a href="#docs/budgets">budgets</a>, <a href="#docs/sinkingFund">sinking funds</a> and <a href="#docs/loans">loans</a>.</li>
    </ul>
    <h2>Ask about what you see</h2>
    <p>Hold <kbd>Ctrl</kbd> (on a Mac <kbd>Command</kbd>), press <kbd>D</kbd> and point at anything: a short text says what it is. Click, and its whole guide opens. A right click on an area offers its guide, too.</p>
    <p>Other guides name only <kbd>Ctrl</kbd>: on a Mac, press <kbd>Command</kbd> there.</p>`,
};

export const productTour: Guide = {
  id: 'productTour',
  title: 'Product Tour',
  text: `
    <p>A tour leads you through Lumeto step by step. Example data stand in for yours until it ends, like in a tutorial.</p>
    <h2>Start a tour</h2>
    <p>Open Settings, then <a href="#docs/helpCentre">Help</a>, and choose what you want to see. Many guides offer <strong>Take a tour</strong> below their title.</p>
    <h2>Go on, back, or leave</h2>
    <p>Use the buttons or the arrow keys. <strong>Exit tour</strong> ends it at any time: your workspace is then as you left it.</p>`,
};

export const yourData: Guide = {
  id: 'yourData',
  title: 'Your Data',
  text: `
    <p>Your ledger lies on this computer, in a folder of its own.</p>
    <h2>Privacy, and who can see your data</h2>
    <p>Lumeto only reads your linked banks and brokerages, and never moves money. Your password keeps others out of your account.</p>
    <h2>Back up and restore</h2>
    <p>Close Lumeto, then copy the whole folder <strong>Lumeto</strong> from your applications’ data. To restore a backup, put it in the folder’s place.</p>
    <h2>Use Lumeto on another computer, or a new laptop</h2>
    <p>Install it there, and put a copy of the same folder in the place of the one there. From then on the two know nothing of each other, so go on with one of them.</p>
    <h2>Export</h2>
    <p>Lumeto can’t export your ledger to a spreadsheet or print it yet.</p>
    <h2>Without a connection</h2>
    <p>When you are offline, <strong>No Connection</strong> covers the workspace until you are online again. What you have typed stays.</p>`,
};
