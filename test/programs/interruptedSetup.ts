import { openLumetoServer } from '#server/lumetoServer';

/** Sends one request to the server in this process, and ends the process without warning before a chosen step of it. */
const { DATABASE = '', REQUEST = '', STEP = '' } = process.env;
const { server, context } = openLumetoServer({ databaseFile: DATABASE, dataFolder: '.', secret: Buffer.alloc(32) });

let step = 0;
const prepare = context.store.prepare.bind(context.store);
context.store.prepare = ((sql: string) => {
  step += 1;
  if (step === Number(STEP)) process.kill(process.pid, 'SIGKILL');
  return prepare(sql);
}) as typeof context.store.prepare;

await server.inject(JSON.parse(REQUEST));
process.kill(process.pid, 'SIGKILL');
