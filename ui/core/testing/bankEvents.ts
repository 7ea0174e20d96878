/** Stands in for the server's stream of news about banks: `vi.stubGlobal('EventSource', BankEvents)`. */
export class BankEvents extends EventTarget {
  static latest: BankEvents;

  constructor() {
    super();
    BankEvents.latest = this;
  }

  close(): void {}

  tell(data: object): void {
    this.dispatchEvent(new MessageEvent('gocardless', { data: JSON.stringify(data) }));
  }
}
