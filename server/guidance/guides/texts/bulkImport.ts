import type { Guide } from '../guide';

export const bulkImport: Guide = {
  id: 'bulkImport',
  title: 'CSV Import',
  text: `
    <p>Bring payments into your ledger from a CSV file, such as a bank statement that you have downloaded. Excel and PDF files can’t be read: save an Excel file as CSV first.</p>
    <p>What your bank writes above the names of the columns, such as the account’s number, is passed over. Columns without a name are numbered.</p>
    <h2>Upload a CSV</h2>
    <ol>
      <li>Choose <strong>Import</strong> under <strong>Ledger</strong> in the tool bar and add a file of up to 10 MB.</li>
      <li><a href="#docs/bulkImportMapping">Connect</a> its columns with what Lumeto needs to know.</li>
      <li>Choose <a href="#docs/bulkImportCategories">categories</a>.</li>
      <li><a href="#docs/bulkImportReview">Review</a> the payments, then upload them.</li>
    </ol>`,
  topics: [
    {
      id: 'bulkImportMapping',
      title: 'Connect the Columns',
      text: `
        <p>On the left are the columns of your file, on the right what Lumeto needs to know. Draw a line from each column to the attribute it belongs to.</p>
        <h2>By keyboard</h2>
        <p>Press <kbd>Enter</kbd> on a column, then <kbd>Enter</kbd> on an attribute. <kbd>Escape</kbd> leaves the line undrawn.</p>
        <h2>Where the file says nothing</h2>
        <p>A <strong>Label</strong> gives all payments the same value, such as your card. An <strong>If Block</strong> decides by what a column says, for example whether an amount is above or below zero.</p>
        <h2>Payer and payee in two columns</h2>
        <p>Connect the payee with <strong>Merchant</strong>. For money that came in, Lumeto takes the payer by itself.</p>
        <h2>Money in and out in two columns</h2>
        <p>Import the file twice, each time with one of the two as the amount. Press <strong>View</strong> on that column and take out its values that are blank or 0.00.</p>`,
    },
    {
      id: 'bulkImportSavedMappings',
      title: 'Saved Mappings',
      text: `
        <p>Keep your lines for the next file from the same bank: press <strong>Save</strong> above them and give the mapping a title.</p>
        <h2>Next month</h2>
        <p>Choose its card when you open the import, then the new file. Columns are found by their names, wherever they stand now. Lumeto tells you what it didn’t find, and connects nothing on a guess.</p>
        <h2>Change a mapping</h2>
        <p><strong>Save</strong> takes the place of the mapping you opened, <strong>Save New Map</strong> keeps both.</p>`,
    },
    {
      id: 'bulkImportColumnValues',
      title: 'Values of a Column',
      text: `
        <p>See what a column holds, and take out values that you don’t want to import.</p>`,
    },
    {
      id: 'bulkImportCategories',
      title: 'Choose Categories',
      text: `
        <p>Connect each merchant of the file with one of your categories. All its payments then get that category.</p>`,
    },
    {
      id: 'bulkImportPreview',
      title: 'Preview',
      text: `
        <p>The preview shows how your payments will look with the lines drawn so far. It follows every change.</p>
        <p>An orange note says what you should know of the file, such as payments that stay out or aren’t booked yet, balances among them, amounts without a sign or in another currency, and days that could be read in two ways. It stays, in the review too, until that is put right.</p>`,
    },
    {
      id: 'bulkImportReview',
      title: 'Review and Upload',
      text: `
        <p>Look through the payments before they enter your ledger. You can still correct each of them here.</p>
        <h2>Last year’s payments</h2>
        <p>Your opening balance already includes them, so they leave your main account as it is. If you entered the balance of an earlier day, take out the tick above the payments: Lumeto shows what your main account comes to.</p>
        <p>The file of a credit card doesn’t tell what you owed before its first payment. So Lumeto asks what you owe there now: your bank shows it. Your ledger then has it as <strong>Owed on this day</strong>, and goes on from there.</p>
        <h2>Files that overlap</h2>
        <p>Payments that an earlier file brought stay out, however you changed them. If one is another payment that only looks the same, add it with <strong>+</strong>.</p>
        <p>What you leave out of an upload, or delete in your ledger later, stays out of the next files too. <strong>Add Again</strong> brings it back.</p>
        <p>The same goes for what you have typed under its name, for a credit card’s bill that your ledger or another row of the file has already, and for what a linked brokerage counts.</p>
        <h2>Several accounts in one file</h2>
        <p>Connect the column that names the account with <strong>Card Type</strong>. Choose a card for one payment here, and all others of that account follow.</p>
        <h2>Upload</h2>
        <p>Lumeto tells you which payment still lacks something. If no answer comes, press <strong>Upload</strong> again: what has arrived already isn’t added twice.</p>`,
    },
  ],
};
