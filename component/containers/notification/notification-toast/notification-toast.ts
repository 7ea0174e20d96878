import { Modal } from '#containers/shared-ui/modal';
import { Container } from '#core/containers/container';
import { UiElement } from '#core/elements/element';
import { UiEvents } from '#core/elements/uiEvents';
import { EventBus, type Remover } from '#core/eventBus';
import { isOffline } from '#core/hostBridge';
import { type ToastRequest, sourceIds } from '../notificationRecords';

const listenedTo = ['pointerenter', 'pointerleave', 'focusin', 'focusout'] as const;

const keepFocus = (event: MouseEvent) => (event.target as Element).closest('button') && event.preventDefault();

/** By the loading screen, or while the network is away: what failed just then must still be read. */
const isCovered = () => EventBus.get('Loader:Active') === true || isOffline();

/**
 * Shows one notification at a time. It stays for its duration, not counting the time in which the user points at it,
 * has the focus inside it or can't see it.
 */
export class NotificationToast extends Container {
  static override readonly containerId = 'NotificationToast';

  private hideTimer: number | null = null;
  private hideStartedAt = 0;
  private remainingDuration = 0;
  private isPersistent = false;
  private isHovering = false;
  private isFocused = false;
  private shown: ToastRequest | null = null;
  /** Waits until nothing covers the page. */
  private pendingToast: ToastRequest | null = null;
  private subscriptions: Remover[] = [];

  private get toast(): HTMLElement | null {
    return document.getElementById('notificationToast');
  }

  override onInit(): void {
    this.subscriptions = [
      EventBus.subscribe('Notification:Toast', (request) => this.show(request)),
      EventBus.subscribe('Notification:DismissToast', () => this.hide()),
      EventBus.batchSubscribe('Loader:Active Network:Offline Network:Restored', () => this.followCover()),
    ];
    UiEvents.onClick('#notificationToastAction', () => this.runAction());
    UiEvents.onClick('#notificationToastDismiss', () => this.dismiss());
    UiEvents.onClick('#notificationToastHistory', () => EventBus.emit('Notification:OpenHistory'));
    for (const type of listenedTo)
      UiElement.onEventDo(this.toast, type, 'NotificationToast:attention', (event) => this.followAttention(event));
    // Whoever presses a button there types on where they were.
    UiElement.onEvent(this.toast, 'mousedown', 'NotificationToast:press', keepFocus);
  }

  override onDestroy(): void {
    this.pause();
    this.pendingToast = null;
    for (const type of listenedTo) UiElement.offEventDo(this.toast, type, 'NotificationToast:attention');
    for (const unsubscribe of this.subscriptions) unsubscribe();
  }

  private show(request: ToastRequest): void {
    if (isCovered()) {
      this.pendingToast = request;
      return;
    }
    const { toast } = this;
    if (!toast) return;
    this.pause();
    this.shown = request;
    this.fill(toast, request);

    toast.classList.remove('is-visible');
    // Reading the layout makes the entrance start over for a toast that replaces another.
    toast.getBoundingClientRect();
    toast.classList.add('is-visible');

    this.remainingDuration = request.duration;
    this.isPersistent = request.duration === 0;
    this.isHovering = toast.matches(':hover');
    this.isFocused = toast.contains(document.activeElement);
    this.resume();
  }

  private fill(toast: HTMLElement, { tone, eyebrow, title, message, actionEvent, actionLabel }: ToastRequest): void {
    toast.dataset.tone = tone;
    toast.inert = false;
    toast.ariaHidden = 'false';
    toast.role = tone === 'error' ? 'alert' : 'status';
    toast.ariaLive = tone === 'error' ? 'assertive' : 'polite';

    const texts = { Tone: tone, Eyebrow: eyebrow, Title: title, Message: message, Action: actionLabel };
    for (const [name, text] of Object.entries(texts)) UiElement.getId(`notificationToast${name}`).text(text);
    UiElement.getId('notificationToastEyebrow').el!.hidden = eyebrow.toLowerCase() === tone;
    UiElement.getId('notificationToastAction').el!.hidden = !actionEvent;
  }

  private hide(): void {
    this.pendingToast = null;
    this.pause();
    this.shown = null;
    const { toast } = this;
    if (!toast) return;
    if (toast.contains(document.activeElement)) document.getElementById('openNotifications')?.focus();
    toast.classList.remove('is-visible');
    toast.ariaHidden = 'true';
    toast.inert = true;
  }

  private dismiss(): void {
    const id = this.shown?.id;
    this.hide();
    if (id) EventBus.emit('Notification:DismissEntry', id);
  }

  private runAction(): void {
    const { actionEvent, sourceKey } = this.shown ?? {};
    this.dismiss();
    Modal.clearTheWay();
    if (actionEvent) EventBus.emit(actionEvent, sourceIds(sourceKey));
  }

  private followCover(): void {
    if (isCovered()) return this.pause();
    const waiting = this.pendingToast;
    this.pendingToast = null;
    if (waiting) this.show(waiting);
    else this.resume();
  }

  private followAttention(event: PointerEvent | FocusEvent): void {
    // Whoever turns to another window finds the focus, and the toast, where they were.
    const next = (event.relatedTarget as Node | null) ?? document.activeElement;
    if (event.type === 'pointerenter') this.isHovering = true;
    else if (event.type === 'pointerleave') this.isHovering = false;
    else this.isFocused = event.type === 'focusin' || this.toast?.contains(next) === true;
    if (this.isHovering || this.isFocused) this.pause();
    else this.resume();
  }

  private resume(): void {
    const isWaiting = this.isHovering || this.isFocused || isCovered();
    if (!this.shown || this.isPersistent || isWaiting || this.hideTimer !== null) return;
    this.hideStartedAt = performance.now();
    this.hideTimer = window.setTimeout(() => this.hide(), this.remainingDuration);
  }

  private pause(): void {
    if (this.hideTimer === null) return;
    window.clearTimeout(this.hideTimer);
    this.hideTimer = null;
    this.remainingDuration = Math.max(0, this.remainingDuration - (performance.now() - this.hideStartedAt));
  }
}
