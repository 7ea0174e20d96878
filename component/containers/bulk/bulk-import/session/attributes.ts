/** What one row of the file can say about a payment. */
export interface TransactionAttribute {
  key: string;
  label: string;
  /** May stay without a line. */
  optional?: true;
  /** Makes the attribute a group whose children are what lines end on. */
  children?: readonly { key: string; label: string }[];
}

export type LedgerMode = 'spending' | 'income' | 'creditRepayment';

export const ledgerModes: Readonly<Record<LedgerMode, { target: string; label: string }>> = {
  spending: { target: 'ledgerSpending', label: 'Spending' },
  income: { target: 'ledgerIncome', label: 'Income' },
  creditRepayment: { target: 'ledgerCreditRepayment', label: 'Credit Repayment' },
};

export const transactionAttributes: readonly TransactionAttribute[] = [
  { key: 'merchant', label: 'Merchant' },
  { key: 'amount', label: 'Amount' },
  { key: 'date', label: 'Date' },
  { key: 'region', label: 'Region' },
  { key: 'card', label: 'Card Type' },
  { key: 'category', label: 'Category', optional: true },
  {
    key: 'ledger',
    label: 'Ledger',
    children: [ledgerModes.income, ledgerModes.spending, ledgerModes.creditRepayment].map(({ target, label }) => ({ key: target, label })),
  },
  { key: 'description', label: 'Description', optional: true },
];

/** The attributes that lines are drawn to, from top to bottom. Categories follow from the merchants. */
export function getHeaderMappingAttributes(): TransactionAttribute[] {
  const order = ['merchant', 'date', 'region', 'card', 'amount', 'ledger', 'description'];
  return order.flatMap((key) => transactionAttributes.filter((attribute) => attribute.key === key));
}

export function getTargetKeys({ key, children }: TransactionAttribute): string[] {
  return children?.map((child) => child.key) ?? [key];
}

/** What a target is called: that of an attribute, or of a ledger. */
export function getTargetLabel(target: string): string | undefined {
  return transactionAttributes.flatMap((attribute) => [attribute, ...(attribute.children ?? [])]).find(({ key }) => key === target)?.label;
}
