import { mkdirSync } from 'node:fs';
import { Server, type Socket } from 'node:net';
import { join } from 'node:path';
import type { App } from './core/app';
import type { ServerContext } from './core/context';
import { outboxMail, smtpMail } from './core/mail';
import { PAGE_ORIGINS } from './core/pageOrigin';
import { openSecret } from './core/secrets';
import { explainTrouble, isDamage } from './core/trouble';
import { openDemoUser } from './demo/demoUser';
import { ledgerBook } from './ledger/book';
import { openLumetoServer } from './lumetoServer';

const {
  LUMETO_SERVER_DATA,
  LUMETO_MAIL_SERVER,
  LUMETO_MAIL_FROM,
  LUMETO_VERIFY_EMAIL,
  LUMETO_DEV_URL,
  LUMETO_DEMO,
  LUMETO_DEMO_ROWS,
  LUMETO_DEVELOPMENT,
} = process.env;

/** What the application gives its server to begin with. */
interface Start {
  key: string;
  certificate: string;
  isSuspect: boolean;
  hasGoneBack: boolean;
}

async function openServer(dataFolder: string, { key, certificate, isSuspect, hasGoneBack }: Start): Promise<App> {
  // Somebody may have moved it away while the application runs.
  mkdirSync(dataFolder, { recursive: true, mode: 0o700 });
  const mail = LUMETO_MAIL_SERVER
    ? await smtpMail(LUMETO_MAIL_SERVER, LUMETO_MAIL_FROM ?? 'Lumeto <lumeto@localhost>')
    : outboxMail(join(dataFolder, 'outbox'), (file) => console.log(`A message waits in ${file}`));
  const app = openLumetoServer({
    databaseFile: databaseIn(dataFolder),
    dataFolder,
    secret: openSecret(join(dataFolder, 'secret.key')),
    mail,
    verifiesEmail: Boolean(LUMETO_MAIL_SERVER) || LUMETO_VERIFY_EMAIL === '1',
    isStage: LUMETO_DEMO === '1' || LUMETO_DEVELOPMENT === '1',
    pageOrigins: LUMETO_DEV_URL ? [...PAGE_ORIGINS, new URL(LUMETO_DEV_URL).origin] : PAGE_ORIGINS,
    https: { key, cert: certificate },
    isSuspect,
    hasGoneBack,
    onDamage: (error) => giveUp(dataFolder, error),
  });
  await app.server.ready();
  return app;
}

const databaseIn = (dataFolder: string) => join(dataFolder, 'lumeto.db');

/** The application tells its user why, and starts another server. */
function giveUp(dataFolder: string, error: unknown): void {
  process.send?.({ trouble: explainTrouble(error, databaseIn(dataFolder)), isDamage: isDamage(error) }, () => process.exit(1));
}

/** A long ledger takes a moment to read, best while nobody waits: who was here last most likely comes next. */
function readAhead({ store }: ServerContext): void {
  try {
    const userId = store.prepare('SELECT id FROM users ORDER BY last_login_at DESC LIMIT 1').pluck().get();
    if (userId) ledgerBook(store, Number(userId));
  } catch (error) {
    console.error('The ledger could not be read ahead:', error);
  }
}

/**
 * The application starts the server and takes it along when it ends. It keeps the port until the server is
 * ready, then hands it over together with the connections that have come meanwhile.
 */
function serveApplication(dataFolder: string): void {
  let app: App | undefined;
  process.once('message', async (start: Start) => {
    try {
      const { server, context } = (app = await openServer(dataFolder, start));
      const cookies = LUMETO_DEMO === '1' ? openDemoUser(context, Number(LUMETO_DEMO_ROWS) || undefined) : [];
      process.on('message', (_kind, handle: Server | Socket) => {
        if (!(handle instanceof Server)) return void server.server.emit('connection', handle);
        server.server.listen(handle);
        setImmediate(() => readAhead(context));
      });
      process.send?.({ ready: true, cookies });
    } catch (error) {
      console.error('The server could not start:', error);
      giveUp(dataFolder, error);
    }
  });
  process.once('disconnect', async () => {
    await app?.close();
    process.exit();
  });
  // Ctrl+C and the end of the desktop's session reach all processes at once: the application may still need its server for
  // a moment, and the database is closed only when that has ended.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => {});
}

if (process.send && LUMETO_SERVER_DATA) {
  serveApplication(LUMETO_SERVER_DATA);
} else {
  console.error('The application starts its server itself: run "npm start".');
  process.exitCode = 1;
}
