import { UiElement } from '#core/elements/element';
import { EventBus } from '#core/eventBus';

interface MonthlyReportAvailability {
  error?: unknown;
  hasReports?: boolean;
  isLoading?: boolean;
}

declare module '#core/eventBus' {
  interface Topics {
    'MonthlyReport:Availability': MonthlyReportAvailability;
    'MonthlyReport:RequestAvailability': void;
    'MonthlyReport:OpenLatest': void;
  }
}

const NOTHING_YET = 'Monthly reports will appear once there is a completed month to review.';

/** Opens the newest report, or says why there is none. */
export class MonthlyReportButton {
  #availability: MonthlyReportAvailability = { hasReports: true };

  get #isUnavailable(): boolean {
    return Boolean(this.#availability.error) || !this.#availability.hasReports;
  }

  syncMonthlyReportAvailability(availability: MonthlyReportAvailability): void {
    this.#availability = availability;
    const button = UiElement.getId('openMonthlyReport');
    button.el?.classList.toggle('is-disabled', this.#isUnavailable);
    button.attr('aria-disabled', this.#isUnavailable);
    button.attr('data-tooltip-title', this.#isUnavailable ? 'No Monthly Reports' : 'Monthly Report');
    button.attr('data-tooltip-description', this.#isUnavailable ? NOTHING_YET : 'Open the latest monthly report.');
  }

  openMonthlyReport(): void {
    if (!this.#isUnavailable) return EventBus.emit('MonthlyReport:OpenLatest');
    const { error } = this.#availability;
    EventBus.emit('MonthlyReport:RequestAvailability');
    EventBus.emit('Notification:Show', {
      eyebrow: 'Monthly Report',
      title: error ? 'Reports Unavailable' : 'No Reports Available',
      message: error ? 'Lumeto could not check the monthly report archive right now.' : NOTHING_YET,
      tone: error ? 'warning' : 'info',
    });
  }
}
