/** One view of the panel. */
export interface Graph {
  /** Brings it up to date with what the tool bar asks for. A late answer never replaces a newer one. */
  show(options?: { animate?: boolean }): Promise<void>;
  /** Answers that are still on their way are no longer wanted. */
  dropRequests?(): void;
  /** The ledger is another one now: what was read before is no picture of it, whatever fails next. */
  forgetView(): void;
  /** The user has switched lines on or off. */
  takeLegendChoice?(): void;
  /** The workspace shows: figures count up. */
  countFromZero?(): void;
}
