import type { BrokerageActivityItem } from '#domain/brokerages';

export interface ItemState {
  title: string;
  label: string;
  tone: 'recorded' | 'review' | 'waiting';
  description: string;
  note: string;
  /** Empty while nothing can be done. */
  action: string;
}

/** Null when it hasn't been verified. */
export function amountOf({ amount }: Pick<BrokerageActivityItem, 'amount'>): number | null {
  const value = Number(amount);
  return amount === null || amount === '' || !Number.isFinite(value) ? null : value;
}

export function isZeroCorrection(item: BrokerageActivityItem): boolean {
  return item.isReconciliation && amountOf(item) === 0;
}

export const isReviewable = ({ applied, canResolve }: BrokerageActivityItem): boolean => applied || canResolve;

export function itemState(item: BrokerageActivityItem): ItemState {
  if (item.applied)
    return {
      title: 'Review category',
      label: 'Recorded',
      tone: 'recorded',
      description: 'This activity is already recorded. Confirm its category below.',
      note: 'Main will not change again.',
      action: 'Save category',
    };
  if (!item.canResolve)
    return {
      title: 'Waiting for reconciliation',
      label: 'Waiting',
      tone: 'waiting',
      description: 'Waiting for the brokerage records to reconcile.',
      note: 'Main keeps its last verified amount.',
      action: '',
    };
  if (isZeroCorrection(item))
    return {
      title: 'Acknowledge correction',
      label: 'History correction',
      tone: 'review',
      description: 'Your brokerage corrected its history without changing Invested + cash.',
      note: 'This creates no income or expense.',
      action: 'Acknowledge correction',
    };
  if (item.isReconciliation)
    return {
      title: 'Review balance change',
      label: 'Needs review',
      tone: 'review',
      description: 'Check this exact change in Invested + cash against your brokerage statement.',
      note: 'Main keeps its last verified amount until it reconciles.',
      action: 'Save review',
    };
  return {
    title: 'Classify activity',
    label: 'Needs review',
    tone: 'review',
    description: 'Confirm the type and exact amount from your brokerage statement.',
    note:
      item.category === 'Realised gains'
        ? 'Of a sale this is what you gained or lost, not what it brought. Use the original conversion for foreign amounts.'
        : 'Use the original conversion for foreign amounts.',
    action: 'Save review',
  };
}
