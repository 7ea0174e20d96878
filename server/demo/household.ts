import type { CardLists, SpendingBuckets } from '#domain/config';

/** A household of two in London, with a car, a sofa on instalments and a weakness for France. */

export const HOME = 'United Kingdom';
export const ABROAD = 'France';

const BILLS = 'Demo Current';
const DAILY = 'Monzo';
const TRAVEL = 'American Express';
const LARGE = 'Barclaycard';

export const demoCards: CardLists = { DEBIT: [DAILY, BILLS], CREDIT: [TRAVEL, LARGE] };

export const demoBuckets: SpendingBuckets = {
  fixed: ['Rent', 'Bills', 'Insurance', 'Subscription'],
  flexible: ['Groceries', 'Coffee & Snacks', 'Transport', 'Eating Out', 'Entertainment', 'Health'],
  irregular: ['Home', 'Clothes', 'Books', 'Gifts', 'Travel', 'Car'],
};

export const demoIncomeCategories = ['Salary', 'Freelance', 'Sales', 'Dividends'];

/** Something that is paid or received on the same day of every month. */
export interface Standing {
  name: string;
  category: string;
  card?: string;
  date: number;
  /** In pounds; by calendar month where the season matters. */
  amount: number | ((month: number) => number);
  /** Calendar months without a payment. */
  pauses?: number[];
  /** Months before today when it began, or ended. */
  startedAgo?: number;
  endedAgo?: number;
  /** Rises by this part every April; round sums stay round. */
  yearlyRise?: number;
}

const energy = (month: number): number => [168.4, 161.2, 138.9, 112.5, 88.3, 74.1, 69.8, 70.6, 82.7, 109.3, 139.6, 161.8][month - 1];

export const standingPayments: readonly Standing[] = [
  { name: 'Oakwood Lettings', category: 'Rent', card: BILLS, date: 1, amount: 1250, yearlyRise: 0.032 },
  { name: 'Lambeth Council', category: 'Bills', card: BILLS, date: 1, amount: 154.7, pauses: [2, 3], yearlyRise: 0.049 },
  { name: 'Octopus Energy', category: 'Bills', card: BILLS, date: 14, amount: energy },
  { name: 'Thames Water', category: 'Bills', card: BILLS, date: 9, amount: 38.25, yearlyRise: 0.06 },
  { name: 'Virgin Media', category: 'Bills', card: BILLS, date: 18, amount: 33.5, yearlyRise: 0.04 },
  { name: 'EE', category: 'Bills', card: BILLS, date: 21, amount: 27.99, yearlyRise: 0.04 },
  { name: 'Admiral', category: 'Insurance', card: BILLS, date: 6, amount: 46.12, yearlyRise: 0.08 },
  { name: 'Netflix', category: 'Subscription', card: DAILY, date: 28, amount: 17.99 },
  { name: 'Spotify', category: 'Subscription', card: DAILY, date: 11, amount: 11.99 },
  { name: 'PureGym', category: 'Subscription', card: DAILY, date: 3, amount: 24.99 },
  { name: 'iCloud+', category: 'Subscription', card: DAILY, date: 16, amount: 2.99 },
  { name: 'The Guardian', category: 'Subscription', card: DAILY, date: 23, amount: 12, startedAgo: 9 },
  { name: 'Audible', category: 'Subscription', card: DAILY, date: 7, amount: 7.99, endedAgo: 4 },
  { name: 'Disney+', category: 'Subscription', card: DAILY, date: 19, amount: 8.99, startedAgo: 15 },
];

export const standingIncome: readonly Standing[] = [
  { name: 'Harbour Studio', category: 'Salary', date: 28, amount: 2910, yearlyRise: 0.035 },
  { name: 'Camden Schools Trust', category: 'Salary', date: 24, amount: 1435, yearlyRise: 0.03 },
];

/** A shop or service that is visited now and then. */
export interface Habit {
  name: string;
  category: string;
  card: string;
  /** Visits in an ordinary week. */
  perWeek: number;
  /** How likely a visit is followed by a second one on the same day. */
  again?: number;
  /** From the usual least to the usual most, in pounds. */
  from: number;
  to: number;
  /** Prices end on multiples of this many pence. */
  step?: number;
  when?: 'workdays' | 'weekends';
  /** Never left out for a whole month, even on its first day. */
  everyMonth?: true;
}

export const habits: readonly Habit[] = [
  { name: 'Tesco', category: 'Groceries', card: DAILY, perWeek: 1.6, from: 9, to: 82, everyMonth: true },
  { name: "Sainsbury's", category: 'Groceries', card: DAILY, perWeek: 0.7, from: 6, to: 58 },
  { name: 'Lidl', category: 'Groceries', card: DAILY, perWeek: 0.4, from: 11, to: 44 },
  { name: 'M&S Food', category: 'Groceries', card: TRAVEL, perWeek: 0.5, from: 5, to: 27, step: 5 },
  {
    name: 'Pret A Manger',
    category: 'Coffee & Snacks',
    card: DAILY,
    perWeek: 2.2,
    again: 0.1,
    from: 3.1,
    to: 10.4,
    step: 5,
    when: 'workdays',
    everyMonth: true,
  },
  { name: "Gail's", category: 'Coffee & Snacks', card: DAILY, perWeek: 0.6, from: 4.2, to: 15, step: 10, when: 'weekends' },
  { name: 'Costa Coffee', category: 'Coffee & Snacks', card: DAILY, perWeek: 0.5, from: 3.4, to: 8.2, step: 5 },
  {
    name: 'Transport for London',
    category: 'Transport',
    card: DAILY,
    perWeek: 3.9,
    again: 0.25,
    from: 2.8,
    to: 12.8,
    step: 10,
    when: 'workdays',
  },
  { name: 'Trainline', category: 'Transport', card: TRAVEL, perWeek: 0.2, from: 14, to: 74, step: 10 },
  { name: 'Shell', category: 'Transport', card: DAILY, perWeek: 0.3, from: 34, to: 68 },
  { name: 'Uber', category: 'Transport', card: TRAVEL, perWeek: 0.35, from: 7, to: 24 },
  { name: 'Dishoom', category: 'Eating Out', card: TRAVEL, perWeek: 0.2, from: 38, to: 96, step: 10 },
  { name: 'Wagamama', category: 'Eating Out', card: TRAVEL, perWeek: 0.25, from: 17, to: 52, step: 5 },
  { name: "Nando's", category: 'Eating Out', card: TRAVEL, perWeek: 0.2, from: 14, to: 42, step: 5 },
  { name: 'Deliveroo', category: 'Eating Out', card: DAILY, perWeek: 0.6, from: 16, to: 41, when: 'weekends' },
  { name: 'Curzon', category: 'Entertainment', card: TRAVEL, perWeek: 0.2, from: 12, to: 34, step: 50, when: 'weekends' },
  { name: 'Ticketmaster', category: 'Entertainment', card: TRAVEL, perWeek: 0.06, from: 42, to: 148, step: 5 },
  { name: 'Boots', category: 'Health', card: DAILY, perWeek: 0.55, from: 3, to: 28 },
  { name: 'Amazon', category: 'Home', card: TRAVEL, perWeek: 0.7, from: 6, to: 58 },
  { name: 'John Lewis', category: 'Home', card: TRAVEL, perWeek: 0.12, from: 18, to: 160, step: 50 },
  { name: 'IKEA', category: 'Home', card: TRAVEL, perWeek: 0.07, from: 24, to: 230, step: 100, when: 'weekends' },
  { name: 'Uniqlo', category: 'Clothes', card: TRAVEL, perWeek: 0.14, from: 15, to: 89, step: 10 },
  { name: 'Waterstones', category: 'Books', card: DAILY, perWeek: 0.3, from: 9, to: 36, step: 1 },
  { name: 'Etsy', category: 'Gifts', card: TRAVEL, perWeek: 0.14, from: 12, to: 54 },
];

export const habitsAbroad: readonly Habit[] = [
  { name: 'Carrefour City', category: 'Travel', card: TRAVEL, perWeek: 5, from: 6, to: 38 },
  { name: 'Boulangerie Utopie', category: 'Travel', card: TRAVEL, perWeek: 5, from: 3, to: 14, step: 10 },
  { name: 'Café Charlot', category: 'Travel', card: TRAVEL, perWeek: 4, from: 14, to: 62, step: 50 },
  { name: 'SNCF Connect', category: 'Travel', card: TRAVEL, perWeek: 2, from: 12, to: 66, step: 10 },
  { name: 'FNAC', category: 'Books', card: TRAVEL, perWeek: 1, from: 9, to: 40 },
];

/** Days abroad in every year, as month × 100 + date. */
export const trips: readonly { from: number; to: number }[] = [
  { from: 214, to: 216 },
  { from: 524, to: 527 },
  { from: 809, to: 818 },
  { from: 1205, to: 1207 },
];

/** Days on which nothing is open and nothing runs, as month × 100 + date. */
export const quietDays: readonly number[] = [101, 1225];

/** Things that happen once, counted in days before today. */
export interface Event {
  daysAgo: number;
  name: string;
  category: string;
  amount: number;
  card?: string;
  region?: string;
  description?: string;
  sinkingFund?: string;
  /** Paid off over so many months. */
  instalments?: number;
}

export const purchases: readonly Event[] = [
  {
    daysAgo: 62,
    name: 'Octopus Energy',
    category: 'Bills',
    card: BILLS,
    amount: 791.88,
    instalments: 12,
    description: 'Boiler and its service plan',
  },
  { daysAgo: 151, name: 'IKEA', category: 'Home', card: LARGE, amount: 899, instalments: 12, description: 'Sofa' },
  { daysAgo: 428, name: 'Currys', category: 'Home', card: LARGE, amount: 749.5, instalments: 6, description: 'Washing machine' },
  { daysAgo: 11, name: 'Kwik Fit', category: 'Car', card: DAILY, amount: 54.85, sinkingFund: 'Car', description: 'MOT' },
  { daysAgo: 96, name: 'Kwik Fit', category: 'Car', card: DAILY, amount: 212.4, sinkingFund: 'Car', description: 'Two tyres' },
  { daysAgo: 3, name: 'Eurostar', category: 'Travel', card: DAILY, amount: 158, sinkingFund: 'Holiday', description: 'Easter in Paris' },
  {
    daysAgo: 172,
    name: 'Booking.com',
    category: 'Travel',
    card: DAILY,
    amount: 486.2,
    region: ABROAD,
    sinkingFund: 'Holiday',
    description: 'A week in Nîmes',
  },
  {
    daysAgo: 540,
    name: 'Booking.com',
    category: 'Travel',
    card: DAILY,
    amount: 432.75,
    region: ABROAD,
    sinkingFund: 'Holiday',
    description: 'Gîte near Uzès',
  },
  { daysAgo: 20, name: 'Hamleys', category: 'Gifts', card: DAILY, amount: 46.5, sinkingFund: 'Gifts', description: 'For Nora' },
  { daysAgo: 233, name: 'Specsavers', category: 'Health', card: LARGE, amount: 169 },
  { daysAgo: 310, name: 'Halfords', category: 'Car', card: LARGE, amount: 118.99, description: 'Battery' },
];

export const windfalls: readonly Event[] = [
  { daysAgo: 38, name: 'Maple & Co', category: 'Freelance', amount: 420, description: 'Shop window lettering' },
  { daysAgo: 199, name: 'Maple & Co', category: 'Freelance', amount: 360 },
  { daysAgo: 402, name: 'HMRC', category: 'Salary', amount: 214.6, description: 'Tax refund' },
  { daysAgo: 17, name: 'Vinted', category: 'Sales', amount: 34 },
  { daysAgo: 71, name: 'Vinted', category: 'Sales', amount: 22.5 },
];

export const demoFunds = [
  { name: 'Holiday', target: 2000, deposit: 1240, colour: '#1f69bd' },
  { name: 'Car', target: 1200, deposit: 860, colour: '#a85a16' },
  { name: 'Gifts', target: 900, deposit: 740, colour: '#8448b0' },
] as const;

export const demoBudgets = [
  { name: 'Rent and Bills', amount: 2250, categories: ['Rent', 'Bills', 'Insurance', 'Subscription'] },
  { name: 'Groceries', amount: 520, categories: ['Groceries'] },
  { name: 'Transport', amount: 260, categories: ['Transport'] },
  { name: 'Eating Out', amount: 200, categories: ['Eating Out', 'Coffee & Snacks'] },
  { name: 'Home', amount: 250, categories: ['Home'] },
] as const;
