import { settings } from '#settings';

/** Where users reach the maker of Lumeto. */
export const Maker = {
  supportEmail: settings.supportEmail,
  termsAddress: `https://${settings.websiteHost}/legal/terms-and-conditions`,
} as const;
