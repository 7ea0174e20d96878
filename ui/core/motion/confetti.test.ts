import { afterEach, expect, test, vi } from 'vitest';
import '../../styles/main.css';
import { Confetti } from './confetti';
import { normaliseConfettiOptions } from './confettiOptions';
import { reducedMotion } from './motion';

const canvas = () => document.querySelector<HTMLCanvasElement>('[data-confetti-canvas]');
const low = { area: { width: 10, height: 10 }, gravity: 1500 };

afterEach(() => {
  vi.restoreAllMocks();
  Confetti.reset();
});

test('plays over the whole window until the last piece has fallen, out of reach of the pointer', async () => {
  const played = Confetti.burstBottomCentre({ ...low, colours: ['#abc'], origin: { x: 0, y: 0 } });
  const shown = canvas()!;
  expect(shown.getBoundingClientRect()).toMatchObject({ x: 0, y: 0, width: innerWidth, height: innerHeight });
  expect(document.elementFromPoint(innerWidth / 2, innerHeight / 2)).not.toBe(shown);
  await vi.waitFor(() => {
    const { data, width } = shown.getContext('2d')!.getImageData(0, 0, shown.width, shown.height);
    const painted = data.findIndex((value, index) => index % 4 === 3 && value === 255) - 3;
    expect([...data.subarray(painted, painted + 3)]).toEqual([0xaa, 0xbb, 0xcc]);
    expect(Math.abs(((painted / 4) % width) / width - 0.5)).toBeLessThan(0.25);
  });
  expect(await played).toBe(true);
  expect(canvas()).toBeNull();
});

test('a new burst cuts the running one short, and a reset ends it', async () => {
  const first = Confetti.burst(low);
  const shown = canvas();
  const second = Confetti.burst(low);
  expect(await first).toBe(false);
  expect(canvas()).toBe(shown);
  Confetti.reset();
  expect(await second).toBe(false);
  expect(canvas()).toBeNull();
});

test('plays nothing for those who asked for less motion', async () => {
  vi.spyOn(reducedMotion, 'matches', 'get').mockReturnValue(true);
  expect(await Confetti.burst()).toBe(false);
  expect(canvas()).toBeNull();
});

test('keeps options within their ranges', () => {
  const usual = normaliseConfettiOptions();
  expect(usual).toMatchObject({ duration: 2177, particleCount: 96, origin: { x: 0.5, y: 1 } });
  expect(normaliseConfettiOptions({ area: { width: 100, height: 100 } })).toMatchObject({ duration: 2500, particleCount: 144 });
  expect([500, 10, 100.6, NaN].map((particleCount) => normaliseConfettiOptions({ particleCount }).particleCount)).toEqual([
    240, 36, 101, 96,
  ]);
  expect(normaliseConfettiOptions({ colours: [' #abc ', '#A1B2C3', 'red', '#12'] }).colours).toEqual(['#abc', '#A1B2C3']);
  expect(normaliseConfettiOptions({ colours: ['red'] }).colours).toEqual(usual.colours);
});
