import { afterEach, expect, test } from 'vitest';
import { EventBus } from '#core/eventBus';
import { ApiClient } from '#core/service/apiClient';
import { Endpoints } from '#core/service/endpoints';
import { UserState } from '#core/state/userState';
import { answerRequests, removeHost } from '#core/testing/fakeHost';

const client = new ApiClient();
const ask = (method: string, path: string) => client.fetcher(Endpoints.URL(path), { method });

afterEach(() => {
  EventBus.set('ProductTour:Active', false);
  removeHost();
});

test('while the tour shows its samples nothing is written but what has no part in them', async () => {
  const send = answerRequests(() => ({}));
  const writes = ['/insert/spending', '/insert/card', '/delete/transaction', '/api/bulk-import/transactions', '/account'];
  const others = ['/delete/logout', '/intro/seen', '/api/product-tour/query', '/qem/ingestion-token', '/api/transaction/process?listed=3'];
  EventBus.set('ProductTour:Active', true);
  for (const path of writes) expect(await ask('POST', path), path).toMatchObject({ success: false, code: 'PRODUCT_TOUR' });
  expect(await ask('delete', '/api/snaptrade/connections/1')).toMatchObject({ success: false });
  expect(send).not.toHaveBeenCalled();
  for (const path of others) expect(await ask('POST', path), path).toMatchObject({ success: true });
  expect(await ask('GET', '/api/cards')).toMatchObject({ success: true });
  EventBus.set('ProductTour:Active', false);
  expect(await ask('POST', writes[0])).toMatchObject({ success: true });
});

test("the user's versions and those of the samples never mix", async () => {
  let cards = 8;
  answerRequests((path) => ({ body: { success: true, resourceVersions: { cards: path === '/api/product-tour' ? 900 : cards } } }));
  await ask('GET', '/api/cards');
  await ask('GET', '/api/product-tour');
  const own = UserState.RESOURCE_VERSIONS;
  expect(own).toEqual({ cards: 8 });

  EventBus.set('ProductTour:Active', true);
  UserState.RESOURCE_VERSIONS = { cards: 900 };
  cards = 9;
  await ask('GET', '/api/cards');
  expect([UserState.RESOURCE_VERSIONS, localStorage.getItem('dataResourceVersions')]).toEqual([{ cards: 900 }, '{"cards":8}']);
  UserState.RESOURCE_VERSIONS = own;
  EventBus.set('ProductTour:Active', false);
  ApiClient.adoptResourceVersions({});
  expect([UserState.RESOURCE_VERSIONS, localStorage.getItem('dataResourceVersions')]).toEqual([{ cards: 9 }, '{"cards":9}']);
});
