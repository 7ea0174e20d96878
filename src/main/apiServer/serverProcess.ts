import { fork } from 'node:child_process';
import { createServer, type Server, type Socket } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import type { Cookie } from '../platform/types.ts';
import type { KeyPair } from './certificate.ts';

export const LOOPBACK = '127.0.0.1';
const FIRST_PAUSE_MS = 250;
/** Requests wait for longer than that, so the next server still answers them. */
const LONGEST_PAUSE_MS = 5_000;
const STEADY_MS = 10_000;
const FEW_FAILURES = 3;
const ENDS_AGAIN = 'Lumeto’s own server ends again and again: restart the computer, and install Lumeto anew if that doesn’t help.';

/** What the server tells: that it can be used, or why it gives up, in words for the user where there are any. */
type ServerWord = { ready: true; cookies?: Cookie[] } | { ready?: undefined; trouble: string | null; isDamage: boolean };

/**
 * The API server's own process. It ends by itself when its channel to this one closes, however
 * this one ends; when it fails, another takes its port over and the workspace catches up.
 */
export class ServerProcess {
  /** What keeps the server from its work, and what the user can do about it. */
  trouble: string | null = null;
  private isSuspect = false;
  private failures = 0;
  private isLeaving = false;
  private nextPause = FIRST_PAUSE_MS;

  constructor(
    private readonly program: string,
    private readonly dataFolder: string,
    private readonly keyPair: KeyPair,
    private readonly port: number,
    /** An update has failed, and may have left data that only it can read. */
    private readonly hasGoneBack = false,
  ) {}

  /** Starts once it is wanted; who connects sooner waits. Answers what the demo signs in with, and nothing for everybody else. */
  async start(port: Server, wanted: Promise<unknown> = Promise.resolve()): Promise<Cookie[]> {
    const early: Socket[] = [];
    port.on('connection', (connection) => early.push(connection));
    const turnAway = (): void => {
      port.close();
      for (const connection of early) connection.destroy();
    };
    await wanted;
    if (this.isLeaving) {
      turnAway();
      return [];
    }

    // Windows would show a console for it, and whoever closes that ends the server.
    const options = { env: { ...process.env, LUMETO_SERVER_DATA: this.dataFolder }, windowsHide: true };
    const child = fork(this.program, options);
    const started = performance.now();
    // A child that can't be started or has just ended can't be told anything either; what follows is the same.
    child.on('error', (error) => console.error('The API server cannot be reached:', error.message));
    child.send({ ...this.keyPair, isSuspect: this.isSuspect, hasGoneBack: this.hasGoneBack });
    child.once('close', (code, signal) => {
      turnAway();
      void this.ended(code ?? signal, performance.now() - started);
    });

    const ready = new Promise<Cookie[]>((resolve) => {
      child.on('message', (word: ServerWord) => {
        if (!word.ready) {
          this.trouble = word.trouble;
          this.isSuspect = word.isDamage;
          return;
        }
        this.trouble = null;
        this.isSuspect = false;
        // A child that gets the port any sooner accepts connections before it can serve them, and loses them.
        child.send('port', port, (error) => {
          if (error) return;
          port.close();
          for (const connection of early.splice(0)) child.send('connection', connection);
        });
        resolve(word.cookies ?? []);
      });
    });
    return process.env.LUMETO_DEMO === '1' ? ready : [];
  }

  /** From now on its end is no failure. */
  leave(): void {
    this.isLeaving = true;
  }

  private async ended(reason: number | string | null, lifetime: number): Promise<void> {
    if (this.isLeaving) return;
    console.error(`The API server has ended (${reason}) and is started again`);
    if (lifetime > STEADY_MS) {
      this.nextPause = FIRST_PAUSE_MS;
      this.failures = 0;
    }
    this.failures += 1;
    if (this.failures >= FEW_FAILURES) this.trouble ??= ENDS_AGAIN;
    const delay = this.nextPause;
    this.nextPause = Math.min(delay * 2, LONGEST_PAUSE_MS);
    try {
      // Whoever asks before the next one is there waits, and is not turned away.
      await this.start(await openPort(this.port), pause(delay));
    } catch (error) {
      await pause(delay);
      await this.ended((error as Error).message, 0);
    }
  }
}

/** Connections wait unread until somebody takes them. */
export function openPort(port: number): Promise<Server> {
  return new Promise((resolve, reject) => {
    const socket = createServer({ pauseOnConnect: true });
    socket.once('error', reject);
    socket.listen(port, LOOPBACK, () => resolve(socket));
  });
}
