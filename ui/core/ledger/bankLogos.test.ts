import { expect, test } from 'vitest';
import { institutions } from '#domain/institutions';
import { findBankLogo, findInstitutionLogo } from './bankLogos';

const logoOf = (name: string): string => findInstitutionLogo(institutions.find((institution) => institution.name === name)!.id);

test.each([
  ['Barclaycard', 'Barclaycard Commercial Payments'],
  ['American Express Gold', 'American Express'],
  ['my HSBC card', 'HSBC Business'],
  ['Virgin Money', 'Virgin Money - sort code starts with 05 or 82'],
])('the card "%s" carries the logo of %s', (card, bank) => {
  expect(findBankLogo(card)).toBe(logoOf(bank));
});

test('a name that tells too little has no logo; ids always find theirs', () => {
  expect(['Bank', 'TSB', 'UBS', ''].map(findBankLogo)).toEqual(['', '', '', '']);
  expect(logoOf('UBS')).toMatch(/^https:\/\/.+\/US\/PNG\/ubs\.png$/);
  expect(findInstitutionLogo('NOBODY')).toBe('');
});
