import { ApiClient } from './apiClient';

/** The exchange-rate client. Amounts reach the page in the user's own currency, so it has nothing to ask. */
export class ExchangeRateService extends ApiClient {}

/** The public-holiday client. The markets' holidays are worked out on the spot, so it has nothing to ask either. */
export class HolidayService extends ApiClient {}
