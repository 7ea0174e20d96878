import { getStored, tryStored } from '#core/state/storage';
import { detailsLabel } from '../templates/previewTemplates';

/** Each user of this computer has their own. */
const storageKey = (): string => ['ui.budget.previewHeroHeader', getStored('userId')].filter(Boolean).join('.');

export function isHeroHeaderExpanded(): boolean {
  return getStored(storageKey())?.trim() !== 'closed';
}

/** Opens or closes the words under the headline. */
export function togglePreviewBudgetSummaryDetails(): void {
  const toggle = document.getElementById('previewBudgetSummaryToggle');
  if (!toggle) return;
  const isExpanded = toggle.ariaExpanded !== 'true';
  tryStored(storageKey(), isExpanded ? 'open' : 'closed');
  toggle.ariaExpanded = String(isExpanded);
  toggle.ariaLabel = detailsLabel(isExpanded);
  document.getElementById('previewBudgetSummaryDetails')?.classList.toggle('isExpanded', isExpanded);
  const icon = document.getElementById('previewBudgetSummaryToggleIcon');
  icon?.classList.toggle('icon-up', isExpanded);
  icon?.classList.toggle('icon-down', !isExpanded);
}
