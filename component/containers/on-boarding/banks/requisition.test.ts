import { expect, test } from 'vitest';
import { readRequisition } from './requisition';

const accepted = {
  success: true,
  status: 'pending',
  connectionId: 'AAAAAAAA-bbbb-4ccc-8ddd-eeeeeeeeeeee',
  link: ' https://bank.example.com/consent ',
};

test('a request for consent can be followed only with a secure page and an id', () => {
  expect(readRequisition(accepted)).toMatchObject({
    link: 'https://bank.example.com/consent',
    connectionId: accepted.connectionId.toLowerCase(),
  });
  const refused: [object, RegExp][] = [
    [{ status: 'failed', error: { detail: 'The bank is closed.' } }, /^The bank is closed\.$/],
    [{ error: {} }, /^This bank is unavailable/],
    [{ success: false, status: undefined, link: undefined, message: 'The disk is full.' }, /^The disk is full\.$/],
    [{ link: 'http://bank.example.com/consent' }, /invalid secure URL/],
    [{ link: undefined }, /invalid secure URL/],
    [{ connectionId: '7' }, /could not be tracked safely/],
  ];
  for (const [change, reason] of refused) expect(readRequisition({ ...accepted, ...change })).toMatch(reason);
});
