/** A request the server understood and declines; the message is for the user. Undoes the transaction it is thrown in. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly detail: { code?: string | number; status?: number } & Record<string, unknown> = {},
  ) {
    super(message);
  }
}
