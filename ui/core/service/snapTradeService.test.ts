import { expect, test } from 'vitest';
import { settings } from '#settings';
import { isApprovedPortal } from './snapTradeService';

test('only the aggregator itself is taken for its portal', () => {
  const portal = `https://${settings.snapTradePortalHost}/consent`;
  expect(isApprovedPortal(portal)).toBe(true);
  const others = [
    undefined,
    '',
    'portal',
    portal.replace('https', 'http'),
    portal.replace('://', '://ada@'),
    'https://example.com/',
    `${portal.slice(0, -8)}.example.com/`,
  ];
  expect(others.filter(isApprovedPortal)).toEqual([]);
});
