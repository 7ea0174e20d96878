/** Nobody knows yet what became of such a change. */
export const LOST = 'No answer came. If the change was made all the same, it will show up shortly.';

/** Heads it where a refusal would have a title of its own. */
export const UNCONFIRMED = 'Change Not Confirmed';

/** Takes the place of the answer that never came. Whoever shows what was sent watches whether it turns up. */
export const lostReply = { success: false, message: LOST, isLost: true } as const;

/** A reply, or `lostReply`. */
export type OrLost<Reply> = Reply & { isLost?: boolean };
