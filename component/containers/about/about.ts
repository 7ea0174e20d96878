import { Modal } from '#containers/shared-ui/modal';
import { appVersion } from '#core/appVersion';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus, type Remover } from '#core/eventBus';
import { bindBridge } from '#core/hostBridge';
import { Maker } from '#core/maker';
import { normaliseVersion } from '#domain/releaseNotes';

declare module '#core/eventBus' {
  interface Topics {
    'About:Open': void;
    'About:Close': void;
  }
}

const unsetVersion = '0.0.0';
const platformNames: Record<string, string> = { darwin: 'macOS', linux: 'Linux', win32: 'Windows' };

/** What runs here, and who made it. */
export class About extends Container {
  static override readonly containerId = 'About';

  static appVersion = normaliseVersion(appVersion);
  static readonly releaseLabel = 'Copper Kettle';

  private readonly modal = new Modal({
    id: 'aboutContainer',
    closeButtonId: 'closeAboutContainer',
    fadeMs: 120,
    onDismiss: () => this.modal.close(),
  });
  private subscriptions: Remover[] = [];

  override onInit(): void {
    void this.fillDetails();
    UiEvents.onClick('#aboutAppVersion', () => EventBus.emit('Changelog:Open', { version: About.appVersion }));
    this.subscriptions = [EventBus.subscribe('About:Open', () => this.open()), EventBus.subscribe('About:Close', () => this.modal.close())];
  }

  override onDestroy(): void {
    for (const unsubscribe of this.subscriptions) unsubscribe();
    this.modal.close();
  }

  private open(): void {
    void this.fillDetails();
    this.modal.open();
  }

  private async fillDetails(): Promise<void> {
    UiElement.getId('aboutMaker').text(Maker.name);
    UiElement.getId('aboutNotice').text(Maker.notice);
    UiElement.getId('aboutPlatform').text(platformNames[window.systemInfo?.platform ?? ''] ?? 'Desktop');
    UiElement.getId('aboutBuild').text(About.releaseLabel);
    UiElement.getId('aboutAppVersion').text(`V ${await readVersion()}`);
  }
}

/** A build without a version of its own asks the host. */
async function readVersion(): Promise<string> {
  if (About.appVersion !== unsetVersion) return About.appVersion;
  try {
    return (await bindBridge('systemInfo', 'getAppVersion')?.()) || About.appVersion;
  } catch {
    return About.appVersion;
  }
}
