/*
 * Rolls the digits of a number on moving strips. The animator hands each change to `roll`, which
 * builds the strips and leaves it to `overTime` to drive the steps and the finish.
 */
import { DigitRollLayout } from './digitRollLayout';
import { overTime } from './easing';
import { NumberAnimator, type NumberChange, type NumberRun } from './numberAnimator';
import { formatNumberText } from './numberText';

function roll({ el, start, end, finalText, format, duration, ease, finish, write }: NumberChange): NumberRun | null {
  const startText = formatNumberText(start, format);
  const layout = DigitRollLayout.buildRoll(startText, finalText, DigitRollLayout.viewportMetrics(el, finalText));
  // Null makes the animator show the final text at once.
  if (!layout.tracks.length) return null;
  write(layout.roll);
  const run = { end, finalText, text: startText };
  const step = (progress: number) => {
    const eased = ease(progress);
    for (const { el: strip, startOffset, endOffset } of layout.tracks) {
      DigitRollLayout.setTrackPosition(strip, startOffset + (endOffset - startOffset) * eased);
    }
    // This run has no `value`, so a change that interrupts it starts from the number in this text:
    // the old one before half way, the new one from then on.
    if (progress >= 0.5) run.text = finalText;
  };
  return Object.assign(run, { cancel: overTime(duration, step, finish) });
}

/** Rolls the digits that change, like a mechanical counter. */
export const NumberRoll = new NumberAnimator({
  duration: 420,
  longest: 2200,
  begin: roll,
  whenReady: (el) => (DigitRollLayout.needsFontReadinessCheck(el) ? DigitRollLayout.waitForActiveFont(el) : null),
});
