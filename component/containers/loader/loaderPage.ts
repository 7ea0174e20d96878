import type { LoaderErrorStatus } from '#core/containers/containerHost';
import { buildContainerErrorCode } from '#core/containers/containerNames';
import { write } from '#core/elements/write';
import { Maker } from '#core/maker';
import { fadeOpacity, setOpacity } from './opacity';

/** What the maintenance screen tells; any of it may be missing. */
export type ErrorReport = Partial<Omit<LoaderErrorStatus, 'name' | 'state'>> & { name?: string };

export type LoaderContext = 'workspace' | 'product-tour';

const part = (id: string) => document.getElementById(id);

/** The cover and what stands on it, looked up afresh: the element comes and goes. */
export const LoaderPage = {
  get cover() {
    return part('fadeOutWhite');
  },

  get logo() {
    return part('loadingLogo');
  },

  get context() {
    return this.cover?.dataset.loaderContext as LoaderContext | undefined;
  },

  get isVisible(): boolean {
    if (!this.cover) return false;
    const { visibility, opacity } = getComputedStyle(this.cover);
    return visibility !== 'hidden' && Number(opacity) > 0.01;
  },

  get showsError(): boolean {
    return Boolean(this.cover?.classList.contains('error-state'));
  },

  show(context: LoaderContext): void {
    if (!this.cover) return;
    this.cover.dataset.loaderContext = context;
    this.cover.style.pointerEvents = 'auto';
    setOpacity(this.cover, 1);
  },

  clearError(): void {
    this.cover?.classList.remove('error-state');
    part('loadingErrorPopup')?.style.removeProperty('display');
    write('loadingErrorMessage', '');
    write('loadingErrorCode', '');
  },

  showError({ container, name, message, code }: ErrorReport): void {
    this.cover?.classList.add('error-state');
    const area = container || 'this workspace';
    write('loadingErrorMessage', message || `We are carrying out maintenance to restore ${area}. Please try again shortly.`);
    write('loadingErrorEmail', Maker.supportEmail);
    write('loadingErrorCode', `Error code: ${code || buildContainerErrorCode(container || name || '', '')}`);
    const popup = part('loadingErrorPopup');
    if (!popup) return;
    popup.style.display = 'block';
    popup.focus();
    fadeOpacity(popup, 0, 1, { duration: 150, easing: 'ease-out' });
  },
};
