import { Platform } from '#core/constants';
import { controlWindow, hasSystemTitleBar } from '#core/hostBridge';
import { html } from '#core/markup';

const template = html`
  <button class="control closeButton" type="button" aria-label="Close window"><i class="icon-x"></i></button>
`;

/** For a screen over the whole window, which has no buttons of its own where the system draws none. */
export async function offerClosing(screen: HTMLElement): Promise<void> {
  const hasOtherButtons = Platform.OS === 'macOS' || (await hasSystemTitleBar().catch(() => true));
  if (hasOtherButtons || screen.querySelector('.closeButton')) return;
  screen.insertAdjacentHTML('beforeend', template.text);
  screen.querySelector('.closeButton')?.addEventListener('click', () => controlWindow('close'));
}
