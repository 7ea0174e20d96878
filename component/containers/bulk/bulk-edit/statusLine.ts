interface Message {
  text: string;
  isError: boolean;
}

/** What has just happened, and otherwise what is still missing. */
export class StatusLine {
  #message: Message | null = null;
  #hint = '';
  #timer = 0;

  /** Stays until the next message when no time is given. */
  say(text: string, { isError = false, ms = 0 } = {}): void {
    window.clearTimeout(this.#timer);
    this.#message = { text, isError };
    if (ms > 0) this.#timer = window.setTimeout(() => this.clear(), ms);
    this.#render();
  }

  hint(text: string): void {
    this.#hint = text;
    this.#render();
  }

  clear(): void {
    window.clearTimeout(this.#timer);
    this.#message = null;
    this.#render();
  }

  #render(): void {
    const line = document.getElementById('bulkEditStatus');
    if (!line) return;
    line.textContent = this.#message?.text ?? this.#hint;
    line.classList.toggle('isError', this.#message?.isError === true);
  }
}
