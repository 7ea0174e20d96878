/*
 * Runs the same check on three controls: focus by pointer marks the control but draws no outline,
 * and focus by keyboard draws one. The class and the computed outline are read together, so the
 * style sheets are tested along with the script.
 */
import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../../../ui/styles/main.css';
import '../colour-picker/customColourPicker';
import '../date/customDate';
import '../select/customSelect';
import { openStage } from '../testing/stage';

test.each(['custom-select', 'custom-date', 'custom-colour-picker'] as const)(
  '%s shows its focus to those who use the keyboard',
  async (tag) => {
    const stage = await openStage();
    onTestFinished(() => stage.remove());
    stage.innerHTML = `<button>Before</button><${tag}></${tag}>`;
    const control = stage.querySelector(tag)!;
    const state = () => [control.classList.contains('is-focused'), getComputedStyle(control).outlineStyle];

    await userEvent.click(control, { position: { x: 30, y: 14 } });
    expect(state()).toEqual([true, 'none']);
    await userEvent.click(stage.querySelector('button')!);
    expect(state()).toEqual([false, 'none']);
    // The click left the focus on the button before the control, so one Tab reaches it.
    await userEvent.keyboard('{Tab}');
    expect(state()).toEqual([true, 'solid']);
  },
);
