import { Modal } from '#containers/shared-ui/modal';
import { workspaceUncovered } from '#containers/shared-ui/workspaceUncovered';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus, type Remover } from '#core/eventBus';
import { bindBridge, contactSupport, openExternalLink } from '#core/hostBridge';
import { Maker } from '#core/maker';
import { normaliseVersion } from '#domain/releaseNotes';
import { ChangelogPage } from './changelogPage';
import { changelogTemplates } from './changelogTemplates';
import { ReleaseLibrary } from './releaseLibrary';

interface ChangelogRequest {
  version?: string;
  /** After an update: shows that version's notes once, or nothing. */
  auto?: boolean;
  /** The host's record of the update. */
  update?: unknown;
}

declare module '#core/eventBus' {
  interface Topics {
    'Changelog:Open': ChangelogRequest | undefined;
    'Changelog:Close': void;
  }
}

async function openLink(link: HTMLElement): Promise<void> {
  const address = changelogTemplates.link(link.getAttribute('href'));
  if (!address) return;
  const { pathname, protocol } = new URL(address);
  if (protocol === 'https:') await openExternalLink(address);
  else if (decodeURIComponent(pathname).toLowerCase() === Maker.supportEmail.toLowerCase()) await contactSupport();
}

const scrollKeys = ['ArrowDown', 'ArrowUp', 'End', 'Home', 'PageDown', 'PageUp'];

/** The dialog's buttons have no use for these keys, so they scroll the notes from anywhere in it. */
function scrollByKey({ key }: KeyboardEvent): void {
  const body = document.getElementById('changelogBody');
  if (!body || body.scrollHeight <= body.clientHeight || body.contains(document.activeElement)) return;
  if (scrollKeys.includes(key)) body.focus({ preventScroll: true });
}

/** The release notes, one release at a time. */
export class Changelog extends Container {
  static override readonly containerId = 'Changelog';

  private readonly library = new ReleaseLibrary();
  private readonly view = new ChangelogPage();
  private readonly modal = new Modal({
    id: 'changelogContainer',
    closeButtonId: 'closeChangelog',
    fadeMs: 100,
    onDismiss: () => this.close(),
  });
  /** 0 is the newest release. */
  private currentIndex = 0;
  /** Every opening and closing takes the next value; an opening that was overtaken shows nothing. */
  private openSequence = 0;
  private readonly subscriptions: Remover[];

  constructor(host: HTMLElement) {
    super(host);
    this.subscriptions = [
      EventBus.subscribe('Changelog:Open', (request) => this.open(request)),
      EventBus.subscribe('Changelog:Close', () => this.close()),
    ];
  }

  override onInit(): void {
    UiEvents.onClick('#changelogPrev', () => this.page(-1));
    UiEvents.onClick('#changelogNext', () => this.page(1));
    UiEvents.onClick('#changelogRetry', () => this.open({ version: this.library.releases[this.currentIndex]?.version }));
    UiEvents.onClick('#changelogBody a', (event, link) => {
      event.preventDefault();
      return openLink(link).catch(() => {});
    });
    UiElement.onEventDo('changelogContainer', 'keydown', 'Changelog:scroll', scrollByKey);
    this.render();
  }

  override onDestroy(): void {
    for (const unsubscribe of this.subscriptions) unsubscribe();
    this.close();
  }

  private async open({ version: wanted, auto = false }: ChangelogRequest = {}): Promise<void> {
    if (!UiElement.hasId('changelogContainer') || (auto && this.modal.isOpen)) return;
    const sequence = ++this.openSequence;
    const version = normaliseVersion(wanted);
    this.selectRelease(version);
    const loaded = this.library.loadReleases();
    if (!auto) this.showDialog();

    await loaded;
    if (auto) await workspaceUncovered();
    if (sequence !== this.openSequence || (auto && !this.library.has(version))) return;
    this.selectRelease(version);
    this.showDialog();
    if (auto) await bindBridge('changelogUpdate', 'markSeen')?.(version).catch(() => {});
  }

  private selectRelease(version: string): void {
    this.currentIndex = this.library.indexOf(version);
  }

  private close(): void {
    this.openSequence += 1;
    this.modal.close();
  }

  private showDialog(): void {
    const wasOpen = this.modal.isOpen;
    this.render();
    this.modal.open();
    if (!wasOpen) UiElement.getId('changelogBody').scrollTop(0);
  }

  private page(step: number): void {
    if (!this.library.releases[this.currentIndex + step]) return;
    this.currentIndex += step;
    this.render();
  }

  private render(): void {
    this.view.render(this.library, this.currentIndex);
  }
}
