import { UiElement } from '#core/elements/element';
import { EventBus } from '#core/eventBus';

interface PanelNote {
  text: string;
  title: string;
  description: string;
  action: () => void;
  /** The element that the action leads to; without it the note only tells. */
  needs?: string;
}

/** Says behind a panel's name what is the matter with its figures, and does something about it when clicked. */
export function showNote(id: string, note: PanelNote | null): void {
  const button = document.getElementById(id);
  if (!button) return;
  button.hidden = !note;
  if (!note) return;
  button.textContent = note.text;
  button.ariaDisabled = String(note.needs !== undefined && !document.querySelector(note.needs));
  button.dataset.tooltipTitle = note.title;
  button.dataset.tooltipDescription = note.description;
  UiElement.onEvent(button, 'click', 'Overview:note', note.action);
}

export function staleNote(title: string, retry: () => void): PanelNote {
  return { text: 'Not updated', title, description: 'These are the last known figures. Click to try again.', action: retry };
}

export const confirmationNote: PanelNote = {
  text: 'Confirmation needed',
  title: 'Confirm your brokerage amount',
  description: 'Until then nobody can tell how much of your money is in your main account and how much is invested.',
  action: () => EventBus.emit('BrokerageCapital:Review', {}),
  needs: 'settings-container:defined',
};
