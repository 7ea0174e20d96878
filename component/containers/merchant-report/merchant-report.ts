import { Modal } from '#containers/shared-ui/modal';
import { offeredActions } from '#containers/transaction/rows/rowActions';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { keepFocus } from '#core/elements/keepFocus';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus, type Remover } from '#core/eventBus';
import { merchantIconAddress } from '#core/ledger/merchantIcons';
import { LumetoService } from '#core/service/lumetoService';

interface MerchantReportRequest {
  name: string;
  region: string;
  image_hash: string;
}

declare module '#core/eventBus' {
  interface Topics {
    'MerchantReport:Open': MerchantReportRequest;
  }
}

const thanksMs = 500;
const fadeMs = 100;
const reasons = () => document.querySelectorAll<HTMLInputElement>('input[name="merchantReportReason"]');

/** Where the user says that a merchant's icon is wrong. */
export class MerchantReport extends Container {
  static override readonly containerId = 'MerchantReport';

  readonly #lumetoService = new LumetoService();
  readonly #modal = new Modal({ id: 'merchantReportModal', closeButtonId: 'closeMerchantReport', fadeMs, onDismiss: () => this.#close() });
  #pending: MerchantReportRequest | null = null;
  #unsubscribe?: Remover;

  override onInit(): void {
    offeredActions.add('report');
    this.#unsubscribe = EventBus.subscribe('MerchantReport:Open', (request) => this.#open(request));
    UiEvents.onClick('.reportMerchantImage', (_event, { dataset: { name = '', region = '', image_hash = '' } }) => {
      // The menu takes the focus back to its row first, where the dialog returns it.
      requestAnimationFrame(() => EventBus.emit('MerchantReport:Open', { name, region, image_hash }));
    });
    UiEvents.onClick('#submitMerchantReport', () => keepFocus(() => this.#submit()));
    UiElement.onEvent('merchantReportModal', 'change', 'oneReason', ({ target }) => choose(target as HTMLInputElement));
  }

  override onDestroy(): void {
    this.#unsubscribe?.();
    this.#modal.close();
  }

  #open({ name, region, image_hash }: MerchantReportRequest): void {
    const report = { name: name.trim(), region: region.trim(), image_hash: image_hash.trim() };
    if (!report.name || !report.region || !report.image_hash) return;
    this.#pending = report;
    UiElement.getId('merchantReportMerchant').text(`${report.name} · ${report.region}`);
    UiElement.getId('merchantReportPreview').setDivImage(merchantIconAddress(report.image_hash));
    this.#say('');
    choose(reasons()[0]);
    this.#modal.open();
  }

  #close(): void {
    this.#pending = null;
    this.#modal.close();
  }

  async #submit(): Promise<void> {
    const report = this.#pending;
    const reason = [...reasons()].find(({ checked }) => checked)?.value;
    if (!report || !reason) return;
    this.#say('Submitting report...', true);
    const reply = await this.#lumetoService.reportMerchantIcon({ ...report, reason }).catch(() => null);
    // Another merchant's dialog may stand there by now.
    if (this.#pending !== report) return;
    if (!reply?.success) return this.#say(reply?.message || 'Unable to submit report.');
    this.#say('Report submitted.', true);
    setTimeout(() => this.#pending === report && this.#close(), thanksMs);
  }

  #say(status: string, isBusy = false): void {
    UiElement.getId('merchantReportStatus').text(status);
    UiElement.getId<HTMLButtonElement>('submitMerchantReport').el!.disabled = isBusy;
  }
}

/** There is always exactly one. */
function choose(reason: HTMLInputElement): void {
  for (const each of reasons()) each.checked = each === reason;
}
