import { RESOURCE_NAMES, type ResourceName, type ResourceVersions } from '#domain/resources';
import type { Migration, Store } from './database';
import type { EventStreams } from './eventStreams';
import { SpareWrites } from './spareWrites';

export const changeMigrations: Migration[] = [
  {
    name: 'core-1-resource-versions',
    sql: `CREATE TABLE resource_versions (
            user_id INTEGER NOT NULL,
            resource TEXT NOT NULL,
            version INTEGER NOT NULL,
            PRIMARY KEY (user_id, resource)
          ) STRICT, WITHOUT ROWID;
          CREATE TABLE server_birth (at INTEGER NOT NULL) STRICT;
          INSERT INTO server_birth VALUES (unixepoch());`,
  },
  { name: 'core-4-build', sql: 'ALTER TABLE server_birth ADD COLUMN build INTEGER NOT NULL DEFAULT 0;' },
];

export type Raise = (...resources: ResourceName[]) => void;

interface Committed<Result> {
  result: Result;
  resourceVersions: ResourceVersions;
}

/**
 * The only way to write a user's data: one transaction that raises the versions
 * it names, publishes them to the user's streams and hands them back.
 */
export class Changes {
  /** A later database never repeats the version numbers of an earlier one: caches outlive both. */
  private readonly firstVersion: number;
  /**
   * What follows from any change of a user's money. It comes as a change of its own: the page that has made the first one knows only what
   * it has changed itself.
   */
  readonly followers: ((userId: number) => void)[] = [];

  constructor(
    private readonly store: Store,
    private readonly streams: EventStreams,
    build: number,
  ) {
    new SpareWrites().try(() => this.noteBuild(build));
    this.firstVersion = (store.prepare('SELECT at FROM server_birth').get() as { at: number }).at;
  }

  /**
   * Another version may work out other figures from the same data, and clients keep what they have until its version rises.
   * By the clock: whoever goes back to older data and updates again would meet the numbers of the first time, and its figures.
   */
  private noteBuild(build: number): void {
    this.store
      .transaction(() => {
        const { changes } = this.store
          .prepare('UPDATE server_birth SET at = max(at + 1, unixepoch()), build = ? WHERE build != ?')
          .run(build, build);
        if (changes > 0) this.store.prepare('UPDATE resource_versions SET version = max(version + 1, unixepoch())').run();
      })
      .immediate();
  }

  versions(userId: number): Record<ResourceName, number> {
    const rows = this.store.prepare('SELECT resource, version FROM resource_versions WHERE user_id = ?').all(userId) as {
      resource: ResourceName;
      version: number;
    }[];
    const versions = Object.fromEntries(RESOURCE_NAMES.map((name) => [name, this.firstVersion]));
    for (const row of rows) versions[row.resource] = row.version;
    return versions as Record<ResourceName, number>;
  }

  /** `source` tells the user's windows what kind of event stood behind the change. */
  commit<Result>(userId: number, work: (raise: Raise) => Result, source?: string): Committed<Result> {
    const committed = this.commitAlone(userId, work, source);
    const { transactions, bankSync } = committed.resourceVersions;
    if (transactions ?? bankSync) for (const follow of this.followers) follow(userId);
    return committed;
  }

  /** Nothing follows from it. */
  commitAlone<Result>(userId: number, work: (raise: Raise) => Result, source?: string): Committed<Result> {
    const committed = this.commitQuietly(userId, work);
    const { resourceVersions } = committed;
    if (Object.keys(resourceVersions).length > 0) this.streams.publishChange(userId, resourceVersions, source);
    return committed;
  }

  /** For what the open windows show already, while later reads have to bring it too. */
  commitQuietly<Result>(userId: number, work: (raise: Raise) => Result): Committed<Result> {
    const raised = new Set<ResourceName>();
    const resourceVersions: ResourceVersions = {};
    const result = this.store
      .transaction(() => {
        const outcome = work((...resources) => resources.forEach((resource) => raised.add(resource)));
        for (const resource of raised) resourceVersions[resource] = this.raise(userId, resource);
        return outcome;
      })
      .immediate();
    return { result, resourceVersions };
  }

  private raise(userId: number, resource: ResourceName): number {
    const row = this.store
      .prepare(
        `INSERT INTO resource_versions (user_id, resource, version) VALUES (?, ?, ?)
         ON CONFLICT DO UPDATE SET version = version + 1 RETURNING version`,
      )
      .get(userId, resource, this.firstVersion + 1) as { version: number };
    return row.version;
  }
}
