import type { CapitalAccount } from '#domain/brokerages';

interface CapitalWords {
  title: string;
  description: string;
  suggestion: string;
}

/** The amount from before a reconnection is offered again as it was. */
export function isRestoring({ method, reconnectionRequired }: CapitalAccount): boolean {
  return method === 'invested-cash' && reconnectionRequired;
}

export function describeCapital(account: CapitalAccount): CapitalWords {
  if (isRestoring(account))
    return {
      title: 'Restore previous brokerage amount',
      description:
        'Confirm the previous verified amount to reconnect this account. Later deposits, withdrawals and earnings will reconcile separately.',
      suggestion: 'This restores the last verified deduction. It does not re-import activity already recorded in your ledger.',
    };
  const title = 'Confirm Invested + cash';
  const description =
    'Enter the historical purchase cost of investments still held, excluding purchase fees, plus brokerage cash. Lumeto asks only when it cannot verify this amount automatically.';
  if (account.source !== 'history')
    return {
      title,
      description,
      suggestion:
        'Use the historical purchase cost of investments still held, excluding purchase fees, plus brokerage cash. Use the original conversion for foreign amounts; today’s rate cannot verify the original cost.',
    };
  const suggestion = account.confirmationRequired
    ? 'Check the historical purchase cost plus brokerage cash against your statement in Main’s currency.'
    : 'This amount was verified from brokerage history and is already applied to Main. You can correct it below.';
  return { title, description, suggestion };
}

export function describeReportedValue({ reportedValue }: CapitalAccount): string {
  const { amount = '', currency = '' } = reportedValue ?? {};
  if (amount === '' || !Number.isFinite(Number(amount)) || !/^[A-Z]{3}$/.test(currency)) return 'Not available yet';
  return new Intl.NumberFormat('en-GB', { style: 'currency', currency }).format(Number(amount));
}

/** What the field starts with: only what somebody or something stands behind. */
export function firstAmount({ source, amount }: CapitalAccount): string {
  return ['user', 'history', 'previous-confirmation'].includes(source) ? (amount ?? '') : '';
}
