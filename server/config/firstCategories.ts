import { SUBSCRIPTION, type SpendingBuckets } from '#domain/config';

export const firstBuckets: SpendingBuckets = {
  fixed: ['Rent', 'Utilities', 'Council Tax', 'Insurance', 'Phone & Internet', SUBSCRIPTION],
  flexible: ['Groceries', 'Coffee & Snacks', 'Eating Out', 'Transport', 'Shopping', 'Entertainment', 'Health & Beauty'],
  irregular: ['Gifts', 'Travel', 'Repairs', 'Annual Fees'],
};

export const firstIncomeCategories: readonly string[] = ['Salary', 'Bonus', 'Refund', 'Gift', 'Other Income'];
