import type { Changes } from './changes';
import type { Migration, Store } from './database';
import type { EventStreams } from './eventStreams';
import type { Routes } from './routes';

export interface ServerContext {
  store: Store;
  changes: Changes;
  streams: EventStreams;
  /** The one clock of the server, so that tests and the demo can set the day. */
  now: () => Date;
  /** Folder for files the server writes for its owner, such as outgoing mail. */
  dataFolder: string;
}

/** One field of the server: its tables and its routes. */
export interface Field {
  name: string;
  migrations: readonly Migration[];
  routes(routes: Routes, context: ServerContext): void;
}
