import { isTourActive } from '#core/service/tourGate';
import { EventBus } from '#core/eventBus';
import { FadeEngine } from '#core/motion/fadeEngine';
import { Retry } from '#core/service/retry';
import type { LedgerEntry } from '#domain/ledger/entry';
import type { ApiReply } from '#domain/reply';

/** How much of a row must stand in the list before it counts as seen. */
const leastVisible = 0.6;
/** The list must have been still for so long. */
const visibleDelay = 1000;
const mostIdsAtOnce = 100;

type SendSeen = (bankImportIds: string[]) => Promise<ApiReply>;

/** Marks rows that the bank brought in by itself until the user has seen them. */
export class BankImportPresentation {
  readonly #onSeen: SendSeen;
  readonly #seen = new Set<string>();
  readonly #unsent = new Set<string>();
  #isSending = false;
  /** At the last look something lay over the list, such as the settings. Once it has gone, the rows need a second in sight. */
  #isCovered = false;
  #checkTimer = 0;
  readonly #retry = new Retry(() => this.#flushSeenImports());

  constructor({ onSeen }: { onSeen: SendSeen }) {
    this.#onSeen = onSeen;
  }

  attachListeners(): void {
    document.getElementById('transactionListScroll')?.addEventListener('scroll', this.scheduleVisibilityCheck, { passive: true });
    window.addEventListener('resize', this.scheduleVisibilityCheck);
  }

  destroy(): void {
    document.getElementById('transactionListScroll')?.removeEventListener('scroll', this.scheduleVisibilityCheck);
    window.removeEventListener('resize', this.scheduleVisibilityCheck);
    window.clearTimeout(this.#checkTimer);
    this.#retry.stop();
  }

  decorateEntries<Entry extends LedgerEntry>(entries: readonly Entry[]): Entry[] {
    return entries.map((entry) => {
      const stamp = entry.lumetoBankTransaction;
      if (!stamp?.bankImportId) return entry;
      const unseen = stamp.importSource === 'automatic' && !stamp.userSeenAt && !this.#seen.has(stamp.bankImportId);
      return { ...entry, bankImport: { ...stamp, unseen } };
    });
  }

  readonly scheduleVisibilityCheck = (): void => {
    window.clearTimeout(this.#checkTimer);
    this.#checkTimer = window.setTimeout(() => this.#markVisibleImportsSeen(), visibleDelay);
  };

  #markVisibleImportsSeen(): void {
    const viewport = document.getElementById('transactionListScroll');
    // Examples are nothing that the user has seen of their own.
    if (document.hidden || isTourActive() || !viewport?.clientHeight) return;
    const bounds = viewport.getBoundingClientRect();
    const rows = Array.from(viewport.querySelectorAll<HTMLElement>('.bankAutoImportUnseen')).filter((row) => isInSight(row, bounds));
    const wasCovered = this.#isCovered;
    // Without any there is nothing to wait for.
    this.#isCovered = rows.length > 0 && isCovered(viewport, bounds);
    if (this.#isCovered || wasCovered) return this.scheduleVisibilityCheck();
    for (const row of rows) {
      const { bankAutoImportId = '', bankAutoImportIds = bankAutoImportId } = row.dataset;
      for (const id of bankAutoImportIds.split(',').filter((given) => given && !this.#seen.has(given))) {
        this.#seen.add(id);
        this.#unsent.add(id);
      }
      row.classList.remove('bankAutoImportUnseen');
      delete row.dataset.bankAutoImportId;
      delete row.dataset.bankAutoImportIds;
    }
    void this.#flushSeenImports();
  }

  async #flushSeenImports(): Promise<void> {
    if (this.#isSending || this.#unsent.size === 0) return;
    const ids = [...this.#unsent].slice(0, mostIdsAtOnce);
    this.#isSending = true;
    const reply = await this.#onSeen(ids).catch(() => null);
    this.#isSending = false;
    this.#retry.note(!reply?.success);
    if (!reply?.success) {
      console.warn('Unable to save bank import seen state.');
      return;
    }
    for (const id of ids) this.#unsent.delete(id);
    // The rows show it already: no reason to fetch the ledger again.
    EventBus.emit('Realtime:HydrateRequested', {
      appliedResources: ['transactions'],
      resourceVersions: reply.resourceVersions,
      source: 'bank_import_seen',
    });
    await this.#flushSeenImports();
  }
}

function isCovered(list: HTMLElement, { left, top, width, height }: DOMRect): boolean {
  return !list.contains(document.elementFromPoint(left + width / 2, top + height / 2));
}

function isInSight(row: HTMLElement, bounds: DOMRect): boolean {
  const { top, bottom, height } = row.getBoundingClientRect();
  const visible = Math.min(bottom, bounds.bottom) - Math.max(top, bounds.top);
  return height > 0 && visible >= height * leastVisible && FadeEngine.isVisible({ el: row });
}
