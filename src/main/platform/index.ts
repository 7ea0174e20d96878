/*
 * Creates the one platform object, a Chromium one, that all importers share.
 */
import { ChromiumPlatform } from './chromium/chromiumPlatform.ts';
import type { Platform } from './types.ts';

export const platform: Platform = new ChromiumPlatform();
