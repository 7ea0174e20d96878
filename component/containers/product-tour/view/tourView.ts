import { write } from '#core/elements/write';
import { Confetti } from '#core/motion/confetti';
import { nextFrame } from '#core/motion/motion';
import type { TourStep } from '../steps/tourStep';
import { getNextSectionIndex, getSectionKey, getSectionLabel } from '../tourCatalogue';
import { placeSpotlight, placeTooltip, viewportPadding, type Box } from './placement';
import { getTarget, getTargetBox, isUsableTarget } from './target';

type TourState = 'hidden' | 'waiting' | 'preparing' | 'visible' | 'restoring' | 'leaving';

const part = <E extends HTMLElement = HTMLElement>(id: string) => document.getElementById(`productTour${id}`) as E;
const buttons = ['Back', 'Next', 'SkipSection', 'StartOver', 'End'] as const;

/** One step at a time over the workspace: light on what it is about, its words beside that, and the controls. */
export class TourView {
  private step: TourStep | null = null;
  private target: HTMLElement | null = null;
  private readonly size = new ResizeObserver(() => this.position());

  get element(): HTMLElement {
    return part('Container');
  }

  /** Covers the workspace, but shows nothing yet. */
  prepare(): void {
    this.setState('preparing');
    // After a long load the way out has the focus, and the next Enter would end the tour.
    part('End').blur();
    // The first step is read out with the dialog itself.
    part('Step').ariaLive = 'off';
  }

  /** Over the loading screen, when that stays for long. */
  offerExit(): void {
    this.setState('waiting');
    part('End').focus();
  }

  show(): void {
    this.setState('visible');
    part('Step').ariaLive = 'polite';
  }

  hide(): void {
    this.forgetTarget();
    this.step = null;
    // The next tour presses the same buttons.
    this.lock(false);
    this.setState('hidden');
  }

  setState(state: TourState): void {
    const isHidden = state === 'hidden';
    document.body.classList.toggle('inProductTour', !isHidden);
    this.element.dataset.tourState = state;
    this.element.ariaHidden = String(isHidden);
    this.element.inert = isHidden;
  }

  /** `instant` puts it in place without a glide. */
  renderStep(steps: readonly TourStep[], index: number, scope: string, instant = false): void {
    this.element.dataset.tourMotion = instant ? 'instant' : '';
    this.labelControls(steps, index, scope);
    this.draw(steps[index], index, steps.length);
    // Where it is now counts as where it has always been.
    if (instant) part('Tooltip').getBoundingClientRect();
    delete this.element.dataset.tourMotion;
    if (index === steps.length - 1) void Confetti.burstBottomCentre({ area: { width: 100, height: 100 }, particleCount: 220 });
  }

  /** A message under the step's own words. */
  say(problem: string): void {
    write('productTourProblem', problem);
  }

  /** Also whenever the window or what it lights up has changed. */
  position({ anew = false } = {}): void {
    if (!this.step) return;
    // Looked for again, it is scrolled into view.
    if (anew) this.forgetTarget();
    const controls = part('Controls').getBoundingClientRect().height;
    const height = Math.max(2 * viewportPadding, window.innerHeight - controls - viewportPadding);
    part('Tooltip').style.maxHeight = `${Math.max(1, height - 2 * viewportPadding)}px`;
    if (this.step.placement === 'centre') return this.positionCentre(height);
    this.element.dataset.tourPlacement = 'target';
    const box = getTargetBox(this.findTarget(this.step));
    place(part('Spotlight'), placeSpotlight(box));
    const { offsetWidth, offsetHeight } = part('Tooltip');
    place(part('Tooltip'), placeTooltip(box, { width: offsetWidth, height: offsetHeight }, { width: window.innerWidth, height }));
  }

  /** While a step is on its way, which nobody has to wait for who wants to leave. Locked controls look as before. */
  lock(isLocked: boolean, { isLeaving = false } = {}): void {
    for (const name of buttons) part(name).ariaDisabled = String(isLocked && (isLeaving || name !== 'End'));
  }

  /** The last step once more, over the user's own workspace. */
  renderRetry(steps: readonly TourStep[], scope: string, description: string): void {
    const last = steps.length - 1;
    this.draw({ ...steps[last], description }, last, steps.length);
    this.labelControls(steps, last, scope);
    part<HTMLButtonElement>('Back').disabled = true;
    part('StartOver').hidden = true;
    this.lock(false);
  }

  /** Hides the workspace while it is put back. */
  async cover(): Promise<void> {
    this.lock(true, { isLeaving: true });
    this.forgetTarget();
    await this.turn('restoring');
  }

  /** Uncovers the workspace, which `takeFocus` gives the keys to. */
  async leave(takeFocus: () => void): Promise<void> {
    const gone = this.turn('leaving');
    takeFocus();
    await gone;
    this.hide();
  }

  private async turn(state: TourState): Promise<void> {
    this.setState(state);
    await nextFrame();
    await Promise.allSettled(this.element.getAnimations({ subtree: true }).map(({ finished }) => finished));
  }

  /** Whoever goes on with Back or Skip keeps it; it goes to Next from anywhere else. */
  focusControls(): void {
    const held = this.element.contains(document.activeElement) ? document.activeElement : null;
    if (!held || held.matches(':disabled') || !held.checkVisibility()) part('Next').focus();
  }

  private draw(step: TourStep, index: number, total: number): void {
    const number = index + 1;
    this.say('');
    write('productTourTitle', step.title);
    write('productTourDescription', step.description);
    const example = step.example?.trim() ?? '';
    write('productTourExampleText', example);
    part('Example').hidden = !example;
    write('productTourProgress', `${number} / ${total}`);
    Object.assign(part('ProgressBar'), { max: total, value: number, ariaValueText: `Step ${number} of ${total}` });
    this.forgetTarget();
    this.step = step;
    this.position();
    part('Tooltip').scrollTop = 0;
  }

  private labelControls(steps: readonly TourStep[], index: number, scope: string): void {
    const isLast = index === steps.length - 1;
    part('Next').firstChild!.textContent = isLast ? 'Jump In' : 'Next';
    part<HTMLButtonElement>('Back').disabled = index === 0;
    part('StartOver').hidden = !isLast;
    const next = getNextSectionIndex(steps, index, scope);
    part('SkipSection').hidden = next < 0;
    if (next < 0) return;
    const label = `Skip to ${getSectionLabel(getSectionKey(steps[next], scope))}`;
    write('productTourSkipSectionLabel', label);
    Object.assign(part('SkipSection'), { ariaLabel: label, title: label });
  }

  private positionCentre(height: number): void {
    this.forgetTarget();
    this.element.dataset.tourPlacement = 'centre';
    Object.assign(part('Spotlight').style, { left: '50%', top: '50%', width: '1px', height: '1px' });
    Object.assign(part('Tooltip').style, { left: '50%', top: `${Math.round(height / 2)}px` });
  }

  /** A redrawn area is another element. */
  private findTarget(step: TourStep): HTMLElement {
    if (this.target && isUsableTarget(this.target)) return this.target;
    this.forgetTarget();
    this.target = getTarget(step);
    this.size.observe(this.target);
    return this.target;
  }

  private forgetTarget(): void {
    this.size.disconnect();
    this.target = null;
  }
}

function place({ style }: HTMLElement, box: Partial<Box>): void {
  for (const [side, pixels] of Object.entries(box)) style.setProperty(side, `${pixels}px`);
}
