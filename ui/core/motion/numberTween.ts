/*
 * Counts from the start to the end of a change, writing the number in between at each step. The
 * animator supplies the change and keeps the returned run, whose text and value are updated as
 * time passes.
 */
import { overTime } from './easing';
import { NumberAnimator, type NumberChange, type NumberRun } from './numberAnimator';
import { formatNumberText } from './numberText';

function count({ start, end, finalText, format, duration, ease, finish, write }: NumberChange): NumberRun {
  // `value` holds the unrounded number, so a change that takes over continues from exactly there.
  const run = { end, finalText, text: formatNumberText(start, format), value: start };
  const step = (progress: number) => {
    run.value = start + (end - start) * ease(progress);
    const text = formatNumberText(run.value, format);
    // Small steps often round to the same text; the element is left alone then.
    if (text !== run.text) write((run.text = text));
  };
  return Object.assign(run, { cancel: overTime(duration, step, finish) });
}

/** Counts a shown number up or down to its new value. */
export const NumberTween = new NumberAnimator({ duration: 600, longest: 3000, begin: count });
