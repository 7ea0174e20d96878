/*
 * Announces why there is no monthly report to show: a failed archive check gets the warning text,
 * an archive that simply holds no report the info text.
 */
import { EventBus } from '#core/eventBus';

const NOTHING_YET = {
  title: 'No Reports Available',
  message: 'Monthly reports will appear once Lumeto has a completed month to review.',
  tone: 'info',
} as const;
const UNREAD = {
  title: 'Reports Unavailable',
  message: 'Lumeto could not check the monthly report archive right now.',
  tone: 'warning',
} as const;

export function sayWhyThereIsNone(hasFailed: boolean): void {
  EventBus.emit('Notification:Show', { eyebrow: 'Monthly Report', ...(hasFailed ? UNREAD : NOTHING_YET) });
}
