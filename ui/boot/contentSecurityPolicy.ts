import { settings } from '../../src/settings.ts';

const origins = (...hosts: string[]) => [...new Set(hosts)].map((host) => `https://${host}`).join(' ');

/** What the workspace page may load, from which hosts. */
export const contentSecurityPolicy = [
  "default-src 'self'",
  "worker-src 'self' blob:",
  "style-src 'self' 'unsafe-inline'",
  `connect-src 'self' ${origins(settings.apiHost, settings.exchangeRateHost, settings.holidayHost, settings.bankIconHost)}`,
  `img-src 'self' data: ${origins(settings.bankIconHost, settings.bankLogoHost, settings.brokerageLogoHost, settings.merchantIconHost)}`,
].join('; ');
