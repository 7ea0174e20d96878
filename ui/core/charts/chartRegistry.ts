import type { Chart, EasingFunction } from 'chart.js';

type Slot = Chart | null;

/** The live charts by place, and how all of them are animated. */
export const ChartRegistry = {
  DAILY_SPEND: null as Slot,
  GAUSSIAN: null as Slot,
  TRANSACTION_CASHFLOW: null as Slot,
  TRANSACTION_REST_EASY: null as Slot,
  LOAN: null as Slot,
  LOAN_PREVIEW: null as Slot,
  ALLOW_ANIMATIONS: false,
  ANIMATION_DURATION: 220,
  ANIMATION_EASING: 'linear' as EasingFunction,
  ANIMATION_STAGGER_MS: 10,
  /** Place of the next chart in its batch; set back to 0 when a new batch begins. */
  ANIMATION_SEQUENCE: 0,
};
