/** Nobody knows yet what became of such a change. */
export const LOST = 'No answer came. If the change was made all the same, it will show up shortly.';
