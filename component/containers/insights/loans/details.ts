/** Opens or closes what belongs to a button. Below the last row it would open out of sight. */
function toggle(details: HTMLElement | null, button: HTMLElement): boolean {
  if (!details) return false;
  details.hidden = !details.hidden;
  button.ariaExpanded = String(!details.hidden);
  if (!details.hidden) details.scrollIntoView({ block: 'nearest' });
  return !details.hidden;
}

export function toggleLoanDropdown(item: HTMLElement): void {
  toggle(document.getElementById(`loanRateStructure-${item.dataset.loan_id}`), item);
}

export function toggleMetricDetails(button: HTMLElement): void {
  const isOpen = toggle(document.getElementById(button.dataset.metric ?? ''), button);
  const icon = button.querySelector('i') ?? button;
  icon.classList.toggle('icon-down', !isOpen);
  icon.classList.toggle('icon-up', isOpen);
}
