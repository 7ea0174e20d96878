import { settings } from '#settings';

const CALLBACK_PROTOCOL_URL_PATTERN = new RegExp(`^${settings.scheme}://callback/?$`);
const REVIEW_PROTOCOL_URL_PATTERN = new RegExp(`^${settings.scheme}://settings/review/?$`);

const isCallback = (value: string): boolean => CALLBACK_PROTOCOL_URL_PATTERN.test(value);
const isReview = (value: string): boolean => REVIEW_PROTOCOL_URL_PATTERN.test(value);

interface RunningApplication {
  /** False while there is no window to bring forward. */
  focusExistingWindow(): boolean;
  openReview(): void;
}

/** The two addresses that the system may hand to the application, at its start or while it runs. */
export class ProtocolUrls {
  private pendingCallbackUrl: string | null;
  private isReviewPending: boolean;

  constructor(
    private readonly application: RunningApplication,
    launchArguments: string[],
  ) {
    this.pendingCallbackUrl = launchArguments.find(isCallback) ?? null;
    this.isReviewPending = launchArguments.some(isReview);
  }

  handleUrl(url: string): boolean {
    return this.handleCallbackProtocolUrl(url) || this.handleReviewProtocolUrl(url);
  }

  handleSecondLaunch(launchArguments: string[]): void {
    const url = launchArguments.find(isCallback) ?? launchArguments.find(isReview);
    if (url) this.handleUrl(url);
    else this.application.focusExistingWindow();
  }

  /** A callback that came before there was a window to bring forward. */
  finishPendingCallback(): void {
    if (this.pendingCallbackUrl) this.handleCallbackProtocolUrl(this.pendingCallbackUrl);
  }

  takePendingReview(): boolean {
    const isPending = this.isReviewPending;
    this.isReviewPending = false;
    return isPending;
  }

  private handleCallbackProtocolUrl(url: string): boolean {
    if (!isCallback(url)) return false;
    this.pendingCallbackUrl = this.application.focusExistingWindow() ? null : url;
    return true;
  }

  private handleReviewProtocolUrl(url: string): boolean {
    if (!isReview(url)) return false;
    this.isReviewPending = true;
    if (this.application.focusExistingWindow()) this.application.openReview();
    return true;
  }
}
