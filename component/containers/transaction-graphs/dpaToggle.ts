/** The panel's two "Include DPA" switches, each by the middle of its ids. */
type Owner = 'CashFlow' | 'Gaussian';

const checkboxOf = (owner: Owner) => document.querySelector<HTMLInputElement>(`#include${owner}DpaAllocations`);

/** Whether purchases paid off over months count by their instalments. */
export function isDpaIncluded(owner: Owner): boolean {
  return checkboxOf(owner)?.checked === true;
}

/** Shown only where there are such purchases; elsewhere it always begins switched off. */
export function offerDpa(owner: Owner, isOffered: boolean): void {
  const toggle = document.getElementById(`${owner[0].toLowerCase()}${owner.slice(1)}DpaAllocationToggle`);
  const checkbox = checkboxOf(owner);
  if (!toggle || !checkbox) return;
  toggle.style.display = isOffered ? 'inline-flex' : 'none';
  if (!isOffered) checkbox.checked = false;
}
