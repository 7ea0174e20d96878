export const notificationTones = ['error', 'warning', 'success', 'info'] as const;
export type NotificationTone = (typeof notificationTones)[number];

/** The places in the workspace that an entry of the history may lead to. */
export const notificationDestinations = [
  'connections',
  'reconciliation',
  'bank-recovery',
  'brokerage-capital',
  'main-account',
  'amount-owed',
  'opening-balance',
] as const;
export type NotificationDestination = (typeof notificationDestinations)[number];

/** In UTF-16 units. */
export const longestNotificationTexts = { id: 100, eyebrow: 100, title: 200, message: 8000, sourceKey: 200 } as const;

/** One entry of the user's history. */
export interface NotificationEntry {
  id: string;
  createdAt: string;
  tone: NotificationTone;
  eyebrow: string;
  title: string;
  message: string;
  unread: boolean;
  sourceKey: string;
  destination: NotificationDestination | '';
  /** The place in the user's history: a whole number of any size. Missing until the server has the entry. */
  sequence?: string;
}
