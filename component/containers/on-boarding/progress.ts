import { UiElement } from '#core/elements/element';
import { write } from '#core/elements/write';

export const firstPage = 1;
export const lastPage = 5;

const nextPageLabel = 'Next';
const finishLabel = 'Finish';
const progressFallbackKicker = 'First-time workspace setup';
const statuses = { complete: 'Done', active: 'Now', upcoming: 'Next' };

const pages = () => document.querySelectorAll<HTMLElement>('.onBoardingPage');
const railItems = () => document.querySelectorAll<HTMLElement>('.onboardingStepItem');

export function showPage(page: number): void {
  for (const section of pages()) section.style.display = section.id === `page${page}` ? 'block' : 'none';
}

/** Title, rail and buttons follow the page. */
export function syncProgressUi(page: number): void {
  const { stepTitle, stepKicker } = document.getElementById(`page${page}`)?.dataset ?? {};
  write('OB_currentStepLabel', stepTitle || `Step ${page}`);
  write('OB_currentStepKicker', stepKicker || progressFallbackKicker);
  for (const id of ['OB_progressPage', 'pageIndicator']) write(id, page);
  write('pageTotal', lastPage);
  write('nextOnboardPage', page === lastPage ? finishLabel : nextPageLabel);
  UiElement.getId('previousOnboardPage').attr('aria-disabled', page === firstPage);
  for (const item of railItems()) {
    const step = Number(item.dataset.obStepNav);
    const state = step < page ? 'complete' : step === page ? 'active' : 'upcoming';
    item.dataset.state = state;
    item.ariaCurrent = state === 'active' ? 'step' : null;
    item.ariaDisabled = String(state !== 'complete');
    const status = item.querySelector('.onboardingStepItemStatus');
    if (status) status.textContent = statuses[state];
  }
}

/** While a set-up is under way or waits to be sent again, nothing of it can be changed. */
export function syncCompletionControls({ isSaving, isHeld }: { isSaving: boolean; isHeld: boolean }): void {
  const next = document.getElementById('nextOnboardPage') as HTMLButtonElement | null;
  if (!next) return;
  const isLocked = isSaving || isHeld;
  for (const part of [...pages(), ...railItems()]) part.inert = isLocked;
  (document.getElementById('previousOnboardPage') as HTMLButtonElement).disabled = isLocked;
  (document.getElementById('OB_logout') as HTMLButtonElement).disabled = isSaving;
  next.disabled = isSaving;
  next.textContent = isSaving ? 'Saving…' : isHeld ? 'Retry' : finishLabel;
}
