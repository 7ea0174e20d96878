/** Opens or closes what belongs to a button. */
function toggle(details: HTMLElement | null, button: HTMLElement): boolean {
  if (!details) return false;
  details.hidden = !details.hidden;
  button.ariaExpanded = String(!details.hidden);
  return !details.hidden;
}

export function toggleLoanDropdown(item: HTMLElement): void {
  const details = document.getElementById(`loanRateStructure-${item.dataset.loan_id}`);
  if (toggle(details, item)) details?.scrollIntoView({ block: 'nearest' });
}

export function toggleMetricDetails(button: HTMLElement): void {
  const isOpen = toggle(document.getElementById(button.dataset.metric ?? ''), button);
  const icon = button.querySelector('i') ?? button;
  icon.classList.toggle('icon-down', !isOpen);
  icon.classList.toggle('icon-up', isOpen);
}
