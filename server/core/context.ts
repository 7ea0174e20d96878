import type { Changes, Raise } from './changes';
import type { Migration, Store } from './database';
import type { DayTurn } from './dayTurn';
import type { EventStreams } from './eventStreams';
import type { Mail } from './mail';
import type { PlainDoor } from '../consent/plainDoor';
import type { Routes } from './routes';

export interface ServerContext {
  store: Store;
  changes: Changes;
  days: DayTurn;
  streams: EventStreams;
  mail: Mail;
  /** Whether an address has to be proven with a code; pointless while mail reaches nobody. */
  verifiesEmail: boolean;
  /** Key of everything the server signs or hashes; it lies beside the database, never in it. */
  secret: Buffer;
  /** What others have to be told before a user's data go; one that fails is tried again. */
  farewells: ((userId: number) => Promise<void>)[];
  /** Whoever keeps amounts that are converted, told when the user counts in another currency. */
  currencyFollowers: ((userId: number, raise: Raise) => void)[];
  /** Pages that may use the server with the user's cookies. */
  pageOrigins: readonly string[];
  /** Work of one guess at a password, as a power of two; 15 is about a tenth of a second and 32 MB. */
  passwordWork: number;
  /** For pages that open in any browser of this computer. */
  door: PlainDoor;
  /** Whether made-up banks and brokerages may be told what to do: in development and the demo. */
  isStage: boolean;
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
