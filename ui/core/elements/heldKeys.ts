const buttons = 'button, summary, a[href], [role="button"]';
const pressing = ['Enter', ' '];

/**
 * One press is one click. The browser clicks a button again and again while Enter is held, and then
 * whatever the first click has given the focus to: the next row, the next question, the next step.
 */
function pressOnce(event: KeyboardEvent): void {
  if (event.repeat && pressing.includes(event.key) && event.target instanceof Element && event.target.closest(buttons))
    event.preventDefault();
}

window.addEventListener('keydown', pressOnce, { capture: true });
