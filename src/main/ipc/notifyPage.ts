import type { PageNotice, PageNotices } from '#bridge/channels';
import type { PlatformPage } from '../platform/types.ts';

export function notifyPage<Notice extends PageNotice>(
  page: PlatformPage,
  notice: Notice,
  ...values: Parameters<PageNotices[Notice]>
): void {
  page.send(notice, ...values);
}
