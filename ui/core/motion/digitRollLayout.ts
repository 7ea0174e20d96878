import { nextFrame, pause } from './motion';

interface RollMetrics {
  /** By digit. */
  digitWidths: readonly number[];
  height: number;
  /** One width for each character of the final text. */
  slots: readonly number[];
}

interface DigitTrack {
  el: HTMLElement;
  startOffset: number;
  endOffset: number;
}

const digits = '0123456789';
const fontPatienceMs = 700;

const isDigit = (character: string) => character.length === 1 && digits.includes(character);

/** Writes the text into the element and measures each character where it stands, in its own face and spacing. */
function characterWidths(el: HTMLElement, text: string): number[] {
  const node = document.createTextNode(text);
  el.replaceChildren(node);
  const range = document.createRange();
  let offset = 0;
  return Array.from(text, (character) => {
    range.setStart(node, offset);
    offset += character.length;
    range.setEnd(node, offset);
    return range.getBoundingClientRect().width;
  });
}

function lineHeight(el: HTMLElement): number {
  const style = getComputedStyle(el);
  return Math.max(1, parseFloat(style.lineHeight) || 1.2 * parseFloat(style.fontSize) || 0);
}

function span(styles: Partial<CSSStyleDeclaration>, content: string | readonly Node[] = ''): HTMLElement {
  const el = document.createElement('span');
  Object.assign(el.style, styles);
  el.append(...(typeof content === 'string' ? [content] : content));
  return el;
}

/** The digits from one to the other, without wrapping round from 9 to 0. */
function digitsBetween(start: number, end: number): string[] {
  const step = end > start ? 1 : -1;
  return Array.from({ length: Math.abs(end - start) + 1 }, (_, index) => digits[start + index * step]);
}

function setTrackPosition(strip: HTMLElement, offset: number): void {
  strip.style.transform = `translate3d(0, ${offset}px, 0)`;
}

function digitWindow(start: string, end: string, slot: number, { digitWidths, height }: RollMetrics): [HTMLElement, DigitTrack] {
  const sequence = digitsBetween(Number(start), Number(end));
  const width = Math.max(1, slot || digitWidths[Number(end)]);
  // A digit wider than the last one needs room at its sides.
  const gap = Math.max(0, ...sequence.map((digit) => digitWidths[Number(digit)] - width));
  const lines = { height: `${height}px`, lineHeight: `${height}px` };
  const cells = sequence.map((digit) => span({ display: 'block', ...lines }, digit));
  const strip = span({ position: 'absolute', left: `${gap}px`, top: '0', width: `${width}px`, willChange: 'transform' }, cells);
  const clip = span({ position: 'absolute', left: `${-gap}px`, top: '0', width: `${width + 2 * gap}px`, overflow: 'hidden', ...lines }, [
    strip,
  ]);
  // Holds the window on the baseline of the text around it.
  const sizer = span({ visibility: 'hidden' }, end);
  const frameOf = span({ display: 'inline-block', position: 'relative', width: `${width}px`, ...lines }, [sizer, clip]);
  setTrackPosition(strip, 0);
  return [frameOf, { el: strip, startOffset: 0, endOffset: -(sequence.length - 1) * height }];
}

function viewportMetrics(el: HTMLElement, text: string): RollMetrics {
  const digitWidths = characterWidths(el, digits);
  return { digitWidths, slots: characterWidths(el, text), height: lineHeight(el) };
}

/** Lays the final text out in fixed slots; digits that change, aligned from the right, get a strip to roll. */
function buildRoll(startText: string, finalText: string, metrics: RollMetrics): { roll: HTMLElement; tracks: DigitTrack[] } {
  const startDigits = Array.from(startText).filter(isDigit);
  const characters = Array.from(finalText);
  const tracks: DigitTrack[] = [];
  let fromRight = characters.filter(isDigit).length;
  const entries = characters.map((character, index) => {
    const startDigit = isDigit(character) ? startDigits.at(-fromRight--) : undefined;
    const slot = metrics.slots[index];
    if (startDigit === undefined || startDigit === character) {
      return span({ display: 'inline-block', width: `${slot}px`, whiteSpace: 'pre' }, character);
    }
    const [entry, track] = digitWindow(startDigit, character, slot, metrics);
    tracks.push(track);
    return entry;
  });
  const height = `${metrics.height}px`;
  const roll = span(
    { display: 'inline-block', height, lineHeight: height, whiteSpace: 'pre', letterSpacing: 'normal', verticalAlign: 'baseline' },
    entries,
  );
  return { roll, tracks };
}

const sampleOf = (el: HTMLElement) => `${el.textContent.trim()} ${digits}`;

/** Put together, since the computed shorthand is empty wherever figures are tabular. */
function faceOf(el: HTMLElement): string {
  const { fontStyle, fontWeight, fontSize, fontFamily } = getComputedStyle(el);
  return `${fontStyle} ${fontWeight} ${fontSize} ${fontFamily}`;
}

function needsFontReadinessCheck(el: HTMLElement): boolean {
  try {
    return !document.fonts.check(faceOf(el), sampleOf(el));
  } catch {
    return false;
  }
}

/** Widths measured in a stand-in face would be wrong; a face that never comes doesn't hold the number up for long. */
async function waitForActiveFont(el: HTMLElement): Promise<void> {
  const loaded = Promise.allSettled([document.fonts.load(faceOf(el), sampleOf(el)), document.fonts.ready]);
  await Promise.race([loaded, pause(fontPatienceMs)]);
  await nextFrame();
  await nextFrame();
}

export const DigitRollLayout = { viewportMetrics, buildRoll, setTrackPosition, needsFontReadinessCheck, waitForActiveFont };
