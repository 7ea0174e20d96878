import type { Guide } from '../guide';
import { bulkEdit } from './bulkEdit';
import { bulkImport } from './bulkImport';
import { linkedBanks } from './linkedBanks';

export const transactions: Guide = {
  id: 'transactions',
  title: 'Transactions',
  text: `
    <p>Every payment stands in one ledger, whether you typed it, imported it from a file or a linked bank reported it.</p>`,
  topics: [
    {
      id: 'transactionLedger',
      title: 'Transaction Ledger',
      text: `
        <p>The ledger lists every payment, income and transfer of the months chosen in the tool bar. The figure above it tells what they come to, with your opening balance if it is among them.</p>
        <h2>Read a row</h2>
        <p>A row shows the merchant, its category and card, and the amount. Money in is green and has a plus sign. Each day starts with its date, what came in and what went out. Click a row to see all about it.</p>
        <h2>What the badges mean</h2>
        <ul>
          <li><strong>SUB</strong> is a <a href="#docs/transactionSubscriptions">subscription</a>.</li>
          <li><strong>DPA</strong> is a payment whose cost is spread over several months.</li>
          <li><strong>CR</strong> is a repayment to a <a href="#docs/manualEntry">credit card</a>, and <strong>CA</strong> a cash advance from one.</li>
          <li><strong>LOAN</strong> is a payment towards a <a href="#docs/loans">loan</a>.</li>
          <li><strong>SF</strong> was paid from a <a href="#docs/sinkingFund">sinking fund</a>.</li>
          <li><strong>RE</strong> is money that went into <a href="#docs/restEasyReserve">Rava Devi</a>, or came out of it.</li>
          <li><strong>Group</strong> holds several payments to one merchant on one day. Click it to see each.</li>
        </ul>
        <p>The row <strong>Baseline</strong> is your <a href="#docs/mainAccount">opening balance</a>.</p>
        <h2>Edit a payment, or correct a mistake</h2>
        <p>Open the menu at the end of its row, and change the amount, the date or whatever else is wrong. To change many at once, use <a href="#docs/bulkEdit">Bulk Edit</a>: press <kbd>Ctrl</kbd> <kbd>N</kbd>, and look at every row before you apply the change.</p>
        <h2>Delete a payment</h2>
        <p>Press <strong>Delete</strong> in the same menu, and once more when it asks. This can’t be undone.</p>
        <h2>Duplicate payments</h2>
        <p>If a payment stands there twice, delete one of the two. What you typed and your bank reports as well should count once: Lumeto finds out by itself, or asks you.</p>
        <h2>Why a payment is missing</h2>
        <p>It may lie in another month, behind a filter, or wait for you in <a href="#docs/linkedBankWorkspace">Bank Activity</a>. If it isn’t there either, <a href="#docs/manualEntry">add it</a>.</p>
        <h2>Find a payment</h2>
        <p>Press <kbd>Ctrl</kbd> <kbd>F</kbd> and type. The search covers the months and years in the tool bar, so choose all of them when you don’t know when something was paid.</p>`,
    },
    {
      id: 'manualEntry',
      title: 'Manual Entry',
      text: `
        <p>Add an expense by hand, or income, a card repayment, a loan repayment, and money for your reserve.</p>
        <p>Transfers between your own bank accounts need no entry, as the main account counts them together. Only what goes into savings that you keep in <a href="#docs/restEasyReserve">Rava Devi</a> is a deposit there, unless that account is linked.</p>
        <h2>How to add a payment</h2>
        <ol>
          <li>Choose its kind under <strong>Ledger</strong> in the tool bar.</li>
          <li>Fill in the merchant, the amount, the date, the category and the card. The description has room for notes.</li>
          <li>Press the button that names what you add.</li>
        </ol>
        <p>The form begins with today’s date. Another date stays for your next entries, until you close the form.</p>
        <h2>Add income or your salary</h2>
        <p>Choose <strong>Income</strong> under <strong>Ledger</strong>, for wages, a bonus or a pension, too.</p>
        <h2>Credit cards</h2>
        <p>Choose the credit card with the purchase, and Lumeto adds it to what you owe there. When you pay the bill, choose <strong>Credit</strong> under <strong>Ledger</strong>, then the card, and press <strong>Repay Credit</strong>. <strong>Cash Advance</strong> records a withdrawal with the card, such as cash from an ATM.</p>
        <p>Did you owe something on the card already when you began with Lumeto, or does its bank show another amount? Choose <strong>Credit</strong> under <strong>Ledger</strong>, press <strong>Correct</strong> below your cards, and enter what your bank shows, pending purchases included. Your ledger then has it as <strong>Owed on this day</strong>, with everything older in it, and goes on from there. A linked card does this by itself: the amount has what is pending at its bank, or waits in the review. If you correct it, your word holds until you correct it again.</p>
        <h2>Where a refund goes</h2>
        <p>If your bank is linked, or you import its files, a refund comes from there. Otherwise enter it as <strong>Income</strong> of the category <strong>Refund</strong>. If you had paid that shop with a credit card, the money goes back onto it, and the form says so. Was it paid out otherwise? Edit the entry, and choose the place under <strong>Paid Into</strong>.</p>
        <p>A refund counts as income, and your budget still holds the whole purchase. Should your budget have the money back? Then lower the amount of the purchase instead of entering the refund.</p>
        <h2>Pay in instalments</h2>
        <p><strong>Deferred Payment Allocation</strong> spreads what you paid at once over several months of your spending, such as an annual insurance bill. Enter the amount first, then the number of months. The whole amount leaves your main account on the day of the payment, or is owed on your credit card from then on.</p>
        <p>Does the shop take one instalment a month? Then leave this off, and add each instalment when it is paid.</p>
        <h2>Cash from a cash machine (ATM)</h2>
        <p>Enter a cash withdrawal as one payment when you take it out, or each thing that you buy with it. Both together would count twice.</p>
        <p>For what you buy with cash, add a debit card called “Cash” in <a href="#docs/settingsFinance">Settings</a> once, and choose it as the card.</p>
        <h2>Pay from a sinking fund</h2>
        <p>Choose the fund with the payment. This works with debit cards, and only up to what the fund holds.</p>`,
    },
    {
      id: 'transactionSubscriptions',
      title: 'Subscriptions',
      text: `
        <p>Lumeto can watch payments that repeat, such as bills, direct debits and standing orders, and tell what they cost you each month.</p>
        <h2>All recurring payments</h2>
        <p>Open <strong>Subscriptions</strong> above the ledger. The figure at the top is what they take each month.</p>
        <h2>Track one, or stop</h2>
        <p>Open the menu at the end of a row and choose <strong>Track Subscription</strong>. Point at the badge <strong>SUB</strong> to see what a subscription costs on average and when it was last renewed.</p>
        <h2>When you cancel one</h2>
        <p>Cancel it with its provider first, then point at <strong>SUB</strong> and press <strong>Cancel</strong>. Lumeto warns you if it is charged again.</p>`,
    },
    {
      id: 'merchantIcons',
      title: 'Merchant Icons',
      text: `
        <p>Lumeto shows a merchant’s icon beside each payment. Where it knows none, you see the first letter of the name.</p>
        <h2>Report a wrong icon or logo</h2>
        <p>Open the menu at the end of the row, choose <strong>Report Icon</strong>, and say what is wrong.</p>
        <h2>Hide the icons</h2>
        <p>Switch off <strong>Merchant Icons</strong> in Settings, under <a href="#docs/settingsInterface">Interface</a>.</p>`,
    },
    linkedBanks,
    {
      id: 'brokerageActivity',
      title: 'Brokerage Activity',
      text: `
        <p>When your brokerage reports dividends, fees, a sale or a change that Lumeto can’t explain, it waits here for you.</p>
        <h2>Review a change</h2>
        <p>Choose <strong>Brokerage activity</strong> under <strong>Reconciliation</strong> above the ledger. Say what the change was, and confirm the exact amount from your brokerage statement. Until then your main account keeps its last verified amount.</p>`,
    },
    bulkEdit,
    bulkImport,
  ],
};
