const REST_MS = 60_000;

/**
 * Writes that a read can do without. On a full disk or a locked database they
 * fail, and would hold up every read: after one failure they rest for a minute.
 */
export class SpareWrites {
  private restsUntil = 0;

  try(write: () => void): void {
    if (performance.now() < this.restsUntil) return;
    try {
      write();
    } catch (error) {
      this.restsUntil = performance.now() + REST_MS;
      console.error('Something that can wait could not be written:', error);
    }
  }
}
