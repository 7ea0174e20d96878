import { settings } from '#settings';

const websiteOrigin = `https://${settings.websiteHost}`;

/** Who made Lumeto, and where users reach them. */
export const Maker = {
  name: settings.makerName,
  notice: settings.makerNotice,
  supportEmail: settings.supportEmail,
  websiteOrigin,
  termsAddress: `${websiteOrigin}/legal/terms-and-conditions`,
} as const;
