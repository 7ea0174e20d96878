/**
 * Every host name, address and name that a deployment may change. The defaults
 * belong to the API server that runs beside the application.
 */
export const settings = {
  appName: 'Lumeto',
  makerName: 'The Lumeto Team',
  makerNotice: '© 2026 The Lumeto Team',
  scheme: 'lumeto',
  /** The name under which the browser engine, which knows no private schemes, shows the page. */
  pageHost: 'app.lumeto.localhost',
  /** The API server, reached over HTTPS on the standard port. */
  apiHost: 'api.lumeto.localhost',
  /** Answers `/generate_204` while the network is there. */
  connectivityHost: 'api.lumeto.localhost',
  /** Host of `/merchants/<hash>.webp`. */
  merchantIconHost: 'api.lumeto.localhost',
  bankLogoHost: 'api.lumeto.localhost',
  bankIconHost: 'api.lumeto.localhost',
  brokerageLogoHost: 'api.lumeto.localhost',
  exchangeRateHost: 'api.lumeto.localhost',
  holidayHost: 'api.lumeto.localhost',
  /** The open-banking aggregators; consent pages lie there or on a sub-domain. */
  openBankingDomains: ['gocardless.com', 'enablebanking.com'],
  /** The brokerage aggregator's connection portal. Without keys for it the API server shows one of its own. */
  snapTradePortalHost: 'app.snaptrade.com',
  /** The maker's own site: terms, guides, support. */
  websiteHost: 'lumeto.localhost',
  /** Where installed builds look for updates. The server that comes with the application has none. */
  updateHost: 'api.lumeto.localhost',
  /** Publisher of updates: an Ed25519 key (SPKI, DER) in base64. Empty: installed builds look for none. */
  updateKey: '',
  supportEmail: 'support@lumeto.localhost',
} as const;

/** The workspace page, as the host and the API server know it. */
export const appOrigin = `${settings.scheme}://app`;
export const apiOrigin = `https://${settings.apiHost}`;

/** Whether banks may ask for consent there. */
export function isOpenBankingHost(host: string): boolean {
  return settings.openBankingDomains.some((domain) => `.${host}`.endsWith(`.${domain}`));
}
