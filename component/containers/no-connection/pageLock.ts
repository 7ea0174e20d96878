import { focusNear, startAtLedger } from '#containers/shared-ui/dialogKeyboard';

interface Before {
  ariaHidden: string | null;
  inert: boolean;
}

/** Puts everything on the page but one element out of reach, and gives it back as it was. */
export class PageLock {
  private readonly blockedSiblings = new Map<HTMLElement, Before>();
  private focused: Element | null = null;

  constructor(private readonly exceptTag: string) {}

  /** Also covers what has been added since the last call. */
  lock(): void {
    // What has the focus in an open list or calendar is gone with that; its control is not.
    if (this.blockedSiblings.size === 0)
      this.focused = document.querySelector('custom-select.is-focused, custom-date.is-focused') ?? document.activeElement;
    for (const child of document.body.children) {
      if (!(child instanceof HTMLElement) || child.localName === this.exceptTag || this.blockedSiblings.has(child)) continue;
      this.blockedSiblings.set(child, { ariaHidden: child.getAttribute('aria-hidden'), inert: child.inert });
      child.setAttribute('aria-hidden', 'true');
      child.inert = true;
    }
  }

  release(): void {
    for (const [child, { ariaHidden, inert }] of this.blockedSiblings) {
      if (ariaHidden === null) child.removeAttribute('aria-hidden');
      else child.setAttribute('aria-hidden', ariaHidden);
      child.inert = inert;
    }
    this.blockedSiblings.clear();
    if (this.focused instanceof HTMLElement && this.focused !== document.body) {
      // The cover would keep it while it fades.
      (document.activeElement as HTMLElement).blur();
      focusNear(this.focused);
      // Its whole row may have been written anew.
      startAtLedger();
    }
    this.focused = null;
  }
}
