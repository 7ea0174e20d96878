interface Stroke {
  path: SVGPathElement;
  isBase: boolean;
  revealDelay: number;
  initialDash: string;
  initialOffset: string;
  dashArray: string;
  /** Second number of the dash array: long enough to leave the rest of the path blank. */
  gap: string;
  dashOffset: string;
  width: number;
  peakWidth: number;
  stepsUp: boolean;
}

function readStroke(path: SVGPathElement): Stroke {
  const dashArray = path.getAttribute('stroke-dasharray') ?? '1 1';
  const { base, revealDelay, initialDash = '0', initialOffset = '0', peakWidth, strokeStep } = path.dataset;
  return {
    path,
    isBase: base === 'true',
    revealDelay: Number(revealDelay),
    initialDash,
    initialOffset,
    dashArray,
    gap: dashArray.split(' ')[1] ?? '1',
    dashOffset: path.getAttribute('stroke-dashoffset') ?? '0',
    width: Number(path.getAttribute('stroke-width')),
    peakWidth: Number(peakWidth),
    stepsUp: strokeStep === 'true',
  };
}

/** Draws the logo's six strokes in, and out again. All times in milliseconds. */
export class LoadingLogoAnimation {
  static readonly strokeStart = 88.4;
  static readonly strokePeak = 1593.4;
  static readonly revealEnd = 2600.962;
  static readonly strokeHideStart = 3000.841;
  static readonly pathHideDuration = 1588.293;
  static readonly strokeHideDuration = 1188.414;
  static readonly frameDuration = 1000 / 60;
  static readonly restingWidth = 2;
  static readonly easing = 'cubic-bezier(0.5, 0, 0.5, 1)';

  static startedAt: number | null = null;
  static animated = false;

  static start(animated: boolean): void {
    this.reset();
    this.startedAt = performance.now();
    this.animated = animated;
    if (!animated) return;

    document
      .getElementById('loadingLogoRotation')
      ?.animate(
        { transform: ['rotate(-0.262rad)', 'rotate(0rad)'] },
        { duration: 1319.5, easing: 'cubic-bezier(0.488, 0.421, 0.41, 0.908)', fill: 'both' },
      );
    for (const stroke of this.strokes()) {
      this.drawIn(stroke);
      this.swell(stroke);
    }
  }

  static reset(): void {
    const rotation = document.getElementById('loadingLogoRotation');
    for (const animation of rotation?.getAnimations({ subtree: true }) ?? []) animation.cancel();
    this.startedAt = null;
    this.animated = false;
  }

  static getRemainingIntroDuration(): number {
    if (!this.animated || this.startedAt === null) return 0;
    return Math.max(0, this.revealEnd - (performance.now() - this.startedAt));
  }

  static getOutroDuration(): number {
    return this.animated ? this.pathHideDuration : 0;
  }

  /** Gives the delay after which the cover may begin to fade. */
  static startOutro(): number {
    if (!this.animated) return 0;
    for (const { path, dashArray, gap, width } of this.strokes()) {
      path.animate(
        { strokeDasharray: [dashArray, `0 ${gap}`], visibility: ['visible', 'hidden'] },
        { duration: this.pathHideDuration, easing: this.easing, fill: 'both' },
      );
      path.animate(
        { strokeWidth: [String(width), String(this.restingWidth)] },
        {
          duration: this.strokeHideDuration,
          delay: this.strokeHideStart - this.revealEnd,
          easing: this.easing,
          fill: 'forwards',
        },
      );
    }
    return this.pathHideDuration - 3 * this.frameDuration;
  }

  private static strokes(): Stroke[] {
    return [...document.querySelectorAll<SVGPathElement>('#loadingLogoRotation path')].map(readStroke);
  }

  private static drawIn({ path, isBase, revealDelay, initialDash, initialOffset, dashArray, gap, dashOffset }: Stroke) {
    path.animate(
      {
        strokeDasharray: [`${initialDash} ${gap}`, dashArray],
        strokeDashoffset: [initialOffset, dashOffset],
      },
      {
        delay: revealDelay,
        duration: (isBase ? 2456 : this.revealEnd) - revealDelay,
        easing: isBase ? 'cubic-bezier(0.34, 1, 0.33, 0.9)' : this.easing,
        fill: 'both',
      },
    );
  }

  private static swell({ path, isBase, width, peakWidth, stepsUp }: Stroke): void {
    const duration = this.strokeHideStart - this.strokeStart;
    const at = (time: number, strokeWidth: number, easing?: string) => ({
      offset: (time - this.strokeStart) / duration,
      strokeWidth: String(strokeWidth),
      ...(easing && { easing }),
    });

    const frames = [at(this.strokeStart, isBase ? this.restingWidth : 0, this.easing)];
    if (stepsUp) frames.push(at(89.6, this.restingWidth, this.easing));
    frames.push(at(stepsUp ? 1594.55 : this.strokePeak, peakWidth));
    if (peakWidth !== width) frames.push(at(1594, peakWidth, this.easing));
    frames.push(at(this.strokeHideStart, width));
    path.animate(frames, { delay: this.strokeStart, duration, fill: 'both' });
  }
}
