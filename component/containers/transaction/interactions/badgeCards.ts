import { UiEvents } from '#core/elements/uiEvents';
import type { DetachedOverlays } from './detachedOverlays';

const badges = '.dpaIndicator, .subscriptionIndicator, .sinkingFundIndicator';
const cards = '.dpaIndicatorHover, .subscriptionIndicatorHover';
const watchBadge = '[data-subscription-watch="true"]';

/** The cards that explain a row's badges, for pointer and keyboard. */
export class BadgeCards {
  constructor(private readonly overlays: DetachedOverlays) {}

  showIndicatorOverlay(badge: HTMLElement): HTMLElement | null {
    const source = badge.closest('#transactionBox') && badge.querySelector<HTMLElement>(cards);
    if (!source) return null;
    const type = source.matches('.dpaIndicatorHover') ? 'dpa-hover' : 'subscription-hover';
    const { active } = this.overlays;
    if (active?.anchor === badge && active.type === type) return active.copy;
    return this.overlays.showDetachedOverlay({ anchor: badge, source, type, gap: 12 });
  }

  handleIndicatorMouseOver({ target, relatedTarget }: MouseEvent): void {
    const badge = target instanceof Element ? target.closest<HTMLElement>(badges) : null;
    if (!badge || (relatedTarget instanceof Node && badge.contains(relatedTarget))) return;
    const copy = this.showIndicatorOverlay(badge);
    if (!copy) return;
    const hide = (): void => {
      if (this.overlays.active?.anchor === badge) this.overlays.hideDetachedOverlay();
    };
    UiEvents.mouseOutDistance([badge, copy], hide, 20, 0);
  }

  handleSubscriptionIndicatorFocus({ target }: Event): void {
    const badge = watchBadgeOf(target);
    if (badge && !this.overlays.isReturningFocus) this.showIndicatorOverlay(badge);
  }

  handleSubscriptionIndicatorKeydown(event: KeyboardEvent): void {
    const badge = event.key === 'Enter' || event.key === ' ' ? watchBadgeOf(event.target) : null;
    if (!badge) return;
    event.preventDefault();
    this.showIndicatorOverlay(badge)?.querySelector('button')?.focus();
  }

  handleSubscriptionIndicatorClick({ target }: Event): void {
    const badge = watchBadgeOf(target);
    if (badge) this.showIndicatorOverlay(badge);
  }
}

function watchBadgeOf(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>(watchBadge) : null;
}
