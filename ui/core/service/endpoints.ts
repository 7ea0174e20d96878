import { settings } from '#settings';

/** Addresses of the API server and of the hosts with pictures. */
export const Endpoints = {
  /** The full address of a path, on the API server unless another host is named. */
  URL(path: string, host: string = settings.apiHost, port = '', protocol = 'https'): string {
    return `${protocol}://${host}${port && `:${port}`}${path}`;
  },

  /** The picture of a bank's logo, whose path tells which of the two image hosts has it. */
  BANK_LOGO(path: string): string {
    return `https://${path.startsWith('/ais/') ? settings.bankLogoHost : settings.bankIconHost}${path}`;
  },

  /** The picture of a merchant's icon. */
  RESOLVE_ICONS(hash: string): string {
    return `https://${settings.merchantIconHost}/merchants/${hash}.webp`;
  },
};
