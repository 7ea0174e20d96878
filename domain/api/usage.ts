import { form, type RouteTable } from './route';

export const usage = {
  'POST /qem/ingestion-token': { isQuery: true, answers: form<{ token: string; expiresIn: number }>() },
  'POST /qem/events/batch': { isDirect: true, body: form<{ events: object[] }>() },
} satisfies RouteTable;
