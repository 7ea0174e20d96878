import { settings } from '#settings';

const websiteOrigin = `https://${settings.websiteHost}`;

/** Where users reach the maker of Lumeto. */
export const Maker = {
  supportEmail: settings.supportEmail,
  websiteOrigin,
  termsAddress: `${websiteOrigin}/legal/terms-and-conditions`,
} as const;
