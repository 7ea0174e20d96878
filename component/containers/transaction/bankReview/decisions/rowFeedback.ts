import { EventBus } from '#core/eventBus';
import { UiEvents } from '#core/elements/uiEvents';
import '#core/notificationRequest';
import { UNCONFIRMED, type OrLost } from '#core/service/lostAnswer';
import type { ApiReply } from '#domain/reply';

/** How long the check mark stands on the clicked button. */
const successMs = 350;

interface Feedback {
  text: string;
  /** Progress and success are heard; guidance and failures are seen as well. */
  isShown: boolean;
  phase?: 'pending' | 'success';
  /** The clicked control, found again by what it does. */
  control?: string;
}

function keyOf({ className, dataset }: HTMLElement): string {
  return [className, dataset.bank_reconcile_action, dataset.bank_reconcile_candidate].join('|');
}

/** What becomes of the decisions about records: one at a time for each, and told in its row however often that is drawn. */
export class RowFeedback {
  readonly #rows = new Map<string, Feedback>();
  /** Decisions of which nobody knows yet whether they have reached the server. */
  readonly #unanswered = new Set<string>();
  readonly #takenAlong = new Set<string>();

  isBusy(id: string): boolean {
    return this.#rows.get(id)?.phase !== undefined;
  }

  /** False while another action of the row is under way. */
  begin(id: string, text: string, control: HTMLElement): boolean {
    if (this.isBusy(id)) return false;
    this.#unanswered.delete(id);
    this.#note(id, { text, isShown: false, phase: 'pending', control: keyOf(control) });
    return true;
  }

  /** Until the check mark has been seen. */
  async succeed(id: string): Promise<void> {
    this.#note(id, { ...this.#rows.get(id), text: 'Saved.', isShown: false, phase: 'success' });
    await UiEvents.wait(successMs);
  }

  /** Ends an action with what to do next. */
  guide(id: string, text: string): void {
    this.#note(id, { text, isShown: true });
  }

  fail(id: string, title: string, { message = '', isLost = false }: OrLost<Pick<ApiReply, 'message'>>): void {
    this.guide(id, message);
    if (isLost) this.#unanswered.add(id);
    EventBus.emit('Notification:Show', { eyebrow: 'Bank Activity', title: isLost ? UNCONFIRMED : title, message, tone: 'warning' });
  }

  /** A decision has decided about these too. */
  takeAlong(ids: readonly string[]): void {
    for (const id of ids) this.#takenAlong.add(id);
  }

  isTakenAlong(id: string): boolean {
    return this.#takenAlong.has(id);
  }

  /** The record may be gone by a decision that was made here. */
  isUnanswered(id: string): boolean {
    return this.#unanswered.has(id);
  }

  /** The row may be gone: the list says it for the row. */
  finish(id: string, text: string): void {
    this.#rows.delete(id);
    this.show(id);
    const news = document.getElementById('bankReviewNews');
    if (news) news.textContent = text;
  }

  forget(id: string): void {
    if (!this.isBusy(id)) this.#rows.delete(id);
  }

  forgetAll(): void {
    this.#rows.clear();
  }

  /** Writes the state into the row, if it is in the page. */
  show(id: string): void {
    const row = document.querySelector<HTMLElement>(`[data-bank_review_row="${CSS.escape(id)}"]`);
    const details = row?.querySelector<HTMLElement>('.bankReviewDetails');
    if (!details) return;
    const { text = '', isShown = false, phase, control } = this.#rows.get(id) ?? {};
    const status = details.querySelector<HTMLElement>('.bankReviewRowStatus')!;
    if (status.textContent !== text) status.textContent = text;
    status.toggleAttribute('data-bank_review_feedback_status', !isShown);
    details.ariaBusy = String(phase !== undefined);
    for (const fields of details.querySelectorAll<HTMLElement>('.bankReviewFields, .bankReviewMappingField'))
      fields.inert = phase !== undefined;
    for (const button of details.querySelectorAll('button')) {
      const isClicked = phase !== undefined && keyOf(button) === control;
      button.ariaBusy = isClicked ? String(phase === 'pending') : null;
      button.ariaDisabled = phase ? 'true' : null;
      if (isClicked) button.dataset.bank_review_feedback = phase;
      else delete button.dataset.bank_review_feedback;
    }
  }

  #note(id: string, feedback: Feedback): void {
    this.#rows.set(id, feedback);
    this.show(id);
  }
}
