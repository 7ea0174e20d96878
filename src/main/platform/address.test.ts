import { expect, test } from 'vitest';
import { settings } from '#settings';
import { isBankConsent } from './address.ts';

const domain = settings.openBankingDomains[1];

test.each([
  [true, `https://consent.${domain}/start?id=1`],
  [true, `https://${domain}/`],
  [false, `http://consent.${domain}/`],
  [false, `https://not${domain}/`],
  [false, `https://${domain}.example/`],
  [false, `https://example.org/${domain}`],
  [false, `https://${settings.apiHost}/`],
  [false, 'file:///etc/passwd'],
])('the local server’s pages may lead outside: %s for %s', (isAllowed, url) => {
  expect(isBankConsent(url)).toBe(isAllowed);
});
