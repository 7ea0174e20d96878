import { HalfTyped } from '#containers/shared-ui/unfinished/halfTyped';
import { UiElement } from '#core/elements/element';
import { keepFocus } from '#core/elements/keepFocus';
import { REVIEW_LIMITS } from '#domain/reviews';
import type { SettingsPanel, SettingsTab } from '../settingsTab';

interface Review {
  title: string;
  body: string;
  rating: number;
}
type State = '' | 'pending' | 'error' | 'success';

const stars = [1, 2, 3, 4, 5];
/** The buttons at the foot; one of them shows. */
const ways = ['submitReview', 'reviewRetry'];
const notLoaded = 'Your review could not be loaded. Please try again.';
const notSaved = 'Your review could not be saved. Please try again.';

const input = (id: string) => document.getElementById(id) as HTMLInputElement;

/** What the user has to say about Lumeto. It is saved at once, apart from the settings. */
export class ReviewTab implements SettingsTab {
  #rating = 5;
  /** As the server has it. */
  #stored = '';
  #isLoaded = false;
  #isBusy = false;

  constructor(private readonly panel: SettingsPanel) {}

  onInit(): void {
    UiElement.onEvent('reviewForm', 'submit', 'Settings:review', (event) => {
      event.preventDefault();
      void keepFocus(() => this.#submit(), ...ways);
    });
    UiElement.onEvent('reviewRating', 'change', 'Settings:rating', ({ target }) =>
      this.#setRating(Number((target as HTMLInputElement).value)),
    );
    UiElement.onEvent('reviewRetry', 'click', 'Settings:retryReview', () =>
      keepFocus(() => (this.#isLoaded ? this.#submit() : this.#load()), ...ways),
    );
  }

  onShow(): void {
    if (!this.#isLoaded) void this.#load();
  }

  #read(): Review {
    return { title: input('reviewTitle').value.trim(), body: input('reviewBody').value.trim(), rating: this.#rating };
  }

  #write({ title, body, rating }: Review): void {
    input('reviewTitle').value = title;
    input('reviewBody').value = body;
    this.#setRating(rating);
  }

  #setRating(rating: number): void {
    if (!stars.includes(rating)) return;
    this.#rating = rating;
    for (const star of stars) {
      input(`reviewStar${star}`).checked = star === rating;
      UiElement.getId(`reviewStarLabel${star}`).dataset('active', star <= rating);
    }
  }

  #setBusy(isBusy: boolean): void {
    this.#isBusy = isBusy;
    const form = document.getElementById('reviewForm') as HTMLFormElement;
    form.ariaBusy = String(isBusy);
    for (const control of form.elements) (control as HTMLInputElement).disabled = isBusy || !this.#isLoaded;
    input('reviewRetry').disabled = isBusy;
  }

  /** After a failure the way on is to try again. */
  #setStatus(text: string, state: State = ''): void {
    const line = UiElement.getId('reviewStatus').text(text);
    line.dataset('state', state);
    document.getElementById('reviewPublicationNotice')!.hidden = state === 'error';
    document.getElementById('submitReview')!.hidden = state === 'error';
    document.getElementById('reviewRetry')!.hidden = state !== 'error';
  }

  async #load(): Promise<void> {
    if (this.#isBusy) return;
    this.#setBusy(true);
    this.#setStatus('Loading your review…', 'pending');
    const reply = await this.panel.service.ask('GET /api/reviews/mine').catch(() => null);
    this.#isLoaded = reply?.success === true;
    if (this.#isLoaded) {
      this.#write({ title: '', body: '', rating: 5, ...reply!.review });
      this.#stored = JSON.stringify(this.#read());
      HalfTyped.keep<Review>('review', {
        read: () => (JSON.stringify(this.#read()) === this.#stored ? undefined : this.#read()),
        putBack: (begun) => this.#write(begun),
      });
      this.#nameButton(Boolean(reply!.review));
    }
    this.#setStatus(this.#isLoaded ? '' : notLoaded, this.#isLoaded ? '' : 'error');
    this.#setBusy(false);
  }

  async #submit(): Promise<void> {
    if (this.#isBusy || !this.#isLoaded) return;
    const review = this.#read();
    const { title, body } = review;
    if (!title || title.length > REVIEW_LIMITS.title || !body || body.length > REVIEW_LIMITS.body)
      return this.#setStatus('Add a title and review before submitting.', 'error');
    this.#setBusy(true);
    this.#setStatus('Saving your review…', 'pending');
    const reply = await this.panel.service.ask('POST /api/reviews/mine', { body: { ...review, consentToPublish: true } }).catch(() => null);
    if (reply?.success === true) {
      this.#stored = JSON.stringify(review);
      this.#nameButton(true);
      const isPending = reply.review?.status === 'pending';
      const thanks = isPending ? 'Your review has been saved and is awaiting publication.' : 'Your review has been saved. Thank you!';
      this.#setStatus(reply.message || thanks, 'success');
    } else {
      this.#setStatus(reply?.message || notSaved, 'error');
    }
    this.#setBusy(false);
  }

  #nameButton(isKnown: boolean): void {
    UiElement.getId('submitReview').text(isKnown ? 'Save Review' : 'Submit Review');
  }
}
