import { expect, test } from 'vitest';
import { namesIssuer, tellCardMovement, type CardPayment, type NamedCard } from './cardMovements';

const creditCards = [
  { card: 'Amex', names: ['Amex', 'American Express'] },
  { card: 'Asda', names: ['Asda'] },
  { card: 'John Lewis', names: ['John Lewis'] },
  { card: 'Chase', names: ['Chase'] },
  { card: 'Tesco Bank', names: ['Tesco Bank'] },
  { card: 'Aqua', names: ['Aqua'] },
  { card: 'Gold', names: ['Gold', 'NatWest'] },
  { card: 'Avios', names: ['Avios', 'NatWest'] },
];
const tiers = ['Amex Gold', 'Amex Platinum'].map((card) => ({ card, names: [card] }));
const dkb = { card: 'DKB Visa', names: ['DKB Visa'] };
const sapphire = { card: 'Chase Sapphire', names: ['Chase Sapphire'] };
const towards = { isOut: true, isCredit: false };
const onto = { isOut: false, isCredit: true };
const advance = 'cash_advance';

test.each<[string, Partial<CardPayment> & { creditCards?: NamedCard[]; otherAccounts?: string[] }, string | null]>([
  // From a current account.
  ['AMERICAN EXPRESS 3773', towards, 'repayment Amex'],
  ['AMEX PAYMENT', towards, 'repayment Amex'],
  ['TESCO BANK CREDIT CARD', { ...towards, isShop: true }, 'repayment Tesco Bank'],
  ['JOHN LEWIS FINANCE', { ...towards, isShop: true }, 'repayment John Lewis'],
  ['JOHN LEWIS CARD 5544', { ...towards, isShop: true }, 'repayment John Lewis'],
  ['JOHN LEWIS GIFT CARD', { ...towards, isShop: true }, null],
  ['JOHN LEWIS', { ...towards, isShop: true, reference: 'CARD' }, null],
  ['NEWDAY LTD 0226', { ...towards, billedCard: 'Avios' }, 'repayment Avios'],
  ['ARGOS', { ...towards, billedCard: 'Avios', isShop: true }, null],
  ['SANTANDER', { ...towards, billedCard: 'Avios', reference: 'MORTGAGE' }, null],
  ['AMERICAN EXPRESS 3773', { ...towards, creditCards: tiers }, 'repayment Amex Gold?'],
  ['AMEX PLATINUM', { ...towards, creditCards: tiers }, 'repayment Amex Platinum'],
  ['AQUA RESTAURANT', towards, 'repayment Aqua?'],
  ['AQUA RESTAURANT', { ...towards, reference: 'CARD PAYMENT' }, null],
  ['AQUA', { ...towards, reference: 'CARD PAYMENT' }, 'repayment Aqua?'],
  ['AQUA MOBILE', { ...towards, reference: 'DIRECT DEBIT' }, 'repayment Aqua?'],
  ['AQUA TOTS SWIMMING', { ...towards, reference: 'DIRECT DEBIT' }, 'repayment Aqua?'],
  ['CANNOCK CHASE COUNCIL', { ...towards, reference: 'BILL PAYMENT' }, 'repayment Chase?'],
  ['CHASE', { ...towards, reference: 'TRANSFER' }, 'repayment Chase'],
  ['CHASE', { ...towards, otherAccounts: ['Chase Debit'] }, 'repayment Chase?'],
  ['CHASE CREDIT CARD', { ...towards, otherAccounts: ['Chase Debit'] }, 'repayment Chase'],
  ['NATWEST', { ...towards, reference: 'DIRECT DEBIT' }, 'repayment Gold?'],
  ['NATWEST AVIOS', towards, 'repayment Avios?'],
  ['TESCO BANK LOANS', { ...towards, isShop: true }, null],
  ['CASH WITHDRAWAL ASDA LEEDS', towards, null],
  ['JOHN LEWIS', { ...towards, isShop: true, reference: 'DIRECT DEBIT' }, 'repayment John Lewis?'],
  ['AQUA', { ...towards, reference: 'CREDIT CARD PAYMENT' }, 'repayment Aqua'],
  ['ASDA SUPERSTORE', { ...towards, isShop: true }, null],
  ['JOHN LEWIS OXFORD ST', { ...towards, isShop: true, reference: 'VISA PURCHASE' }, null],
  ['CORNER CAFE', { ...towards, reference: 'CARD PURCHASE' }, null],
  // What only calls itself a card's bill.
  ['DKB AG', { ...towards, reference: 'Kreditkartenabrechnung 12/26', creditCards: [dkb, ...tiers] }, 'repayment DKB Visa'],
  ['CHASE CREDIT CRD AUTOPAY PPD ID: 4760039224', { ...towards, creditCards: [sapphire, ...tiers] }, 'repayment Chase Sapphire'],
  ['Payment to Chase card ending in 8812 12/10', { ...towards, creditCards: [sapphire, ...tiers] }, 'repayment Chase Sapphire'],
  ['HALIFAX CREDIT CAR', { ...towards, creditCards: [{ card: 'Halifax Tom', names: ['Halifax Tom'] }] }, 'repayment Halifax Tom'],
  ['HALIFAX CREDIT CAR', { ...towards, creditCards: [sapphire] }, null],
  ['Payment to Chase card ending in 8812 12/10', { ...towards, creditCards: [dkb] }, null],
  ['NEWDAY LTD 5521', { ...towards, creditCards: [dkb] }, null],
  ['SUPERDRUG', { ...towards, reference: 'CREDIT CARD' }, null],
  ['DKB AG', { ...towards, reference: 'Kontoführung', creditCards: [dkb] }, null],
  ['RELEVÉ CARTE DU 31/12', { ...towards, creditCards: [dkb] }, 'repayment DKB Visa?'],
  ['ADDEBITO CARTA DI CREDITO', { ...towards, creditCards: [dkb] }, 'repayment DKB Visa?'],
  ['LIQUIDACIÓN TARJETA 4711', { ...towards, creditCards: tiers }, 'repayment ?'],
  ['ICS', { ...towards, reference: 'creditcard afrekening', creditCards: tiers }, 'repayment ?'],
  ['AMEX MONEY TRANSFER', { isOut: false, isCredit: false }, `${advance} Amex?`],
  ['AMEX', { isOut: false, isCredit: false, reference: 'REFUND' }, `${advance} Amex?`],
  ['AMEX REWARDS', { isOut: false, isCredit: false }, null],
  // Onto the card itself.
  ['PAYMENT RECEIVED', { ...onto, card: 'Amex' }, 'repayment Amex'],
  ['CAPITAL ONE MOBILE PYMT', { ...onto, card: 'Amex' }, 'repayment Amex'],
  ['CREDIT FOR STATEMENT OFFER', { ...onto, card: 'Amex' }, 'Income Amex?'],
  ['DISPUTE CREDIT', { ...onto, card: 'Amex' }, 'Income Amex?'],
  ['J SMITH', { ...onto, card: 'Amex' }, 'repayment Amex?'],
  ['IKEA', { ...onto, card: 'Amex', isShop: true }, 'Income Amex?'],
  ['CORNER CAFE REFUND', { ...onto, card: 'Amex' }, 'Income Amex?'],
  ['RÜCKERSTATTUNG AMZN MKTP DE', { ...onto, card: 'Amex' }, 'Income Amex?'],
  ['ZAHLUNG/ÜBERWEISUNG ERHALTEN BESTEN DANK', { ...onto, card: 'Amex' }, 'repayment Amex'],
  ['LATE PAYMENT FEE REVERSAL', { ...onto, card: 'Amex' }, 'Income Amex?'],
  ['TESCO BANK PAYMENT RECEIVED', { ...onto, card: 'Amex', isShop: true }, 'repayment Amex'],
  ['JOHN LEWIS PAYMENT', { ...onto, card: 'John Lewis', isShop: true }, 'repayment John Lewis'],
  ['JOHN LEWIS OXFORD ST', { ...onto, card: 'John Lewis', isShop: true }, 'Income John Lewis?'],
  // From the card.
  ['CASH WITHDRAWAL LEEDS', { isOut: true, isCredit: true, card: 'Amex' }, `${advance} Amex?`],
  ['BALANCE TRANSFER TO AQUA', { isOut: true, isCredit: true, card: 'Amex' }, `${advance} Amex?`],
  ['CREDIT BALANCE REFUND', { isOut: true, isCredit: true, card: 'Amex' }, `${advance} Amex?`],
  ['RETURNED DIRECT DEBIT', { isOut: true, isCredit: true, card: 'Amex' }, `${advance} Amex?`],
  ['CASH ADVANCE FEE', { isOut: true, isCredit: true, card: 'Amex' }, null],
  ['TESCO STORES', { isOut: true, isCredit: true, card: 'Amex', isShop: true }, null],
])('"%s" %o is %s', (payee, { creditCards: credit = creditCards, otherAccounts = [], ...payment }, expected) => {
  const names = { creditCards: credit, others: otherAccounts.map((card) => ({ card, names: [card] })) };
  const movement = tellCardMovement({ isOut: true, isShop: false, names, ...payment, payee });
  expect(movement && `${movement.action ?? movement.ledger} ${movement.card}${movement.isSure ? '' : '?'}`).toBe(expected);
});

test('a shop’s name may stand for the bank behind its card', () => {
  expect(namesIssuer('TESCO BANK CREDIT CARD')).toBe(true);
  expect(namesIssuer('TESCO', 'CREDIT CARD 4711')).toBe(true);
  expect(namesIssuer('VISA TESCO', 'VISA DEBIT')).toBe(false);
});
