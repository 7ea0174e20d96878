export interface ConfettiOptions {
  /** Percent of the window. */
  area: { width: number; height: number };
  colours: string[];
  /** The pace of the wind, in milliseconds; the burst itself lasts until the last piece has fallen. */
  duration: number;
  /** Pixels a second, each second. */
  gravity: number;
  /** Fractions of the window. */
  origin: { x: number; y: number };
  particleCount: number;
  scalar: number;
  startVelocity: number;
  zIndex: number;
}

/** Values outside a range count as its nearest end. */
export type ConfettiRequest = Partial<Omit<ConfettiOptions, 'area' | 'origin'>> & {
  area?: Partial<ConfettiOptions['area']>;
  origin?: Partial<ConfettiOptions['origin']>;
};

const DEFAULT_CONFETTI_COLOURS = ['#FFFFFF', '#E5E5E5', '#71AC63', '#3D9EFF', '#9C6FF7', '#CD7C37', '#D94A4E'];
const DEFAULT_CONFETTI_AREA = { width: 72, height: 62 };
const CONFETTI_BASE_PARTICLE_COUNT = 96;
const MOST_COLOURS = 12;

export const clamp = (value: number, lowest: number, highest: number): number => Math.min(Math.max(value, lowest), highest);

function within(value: unknown, lowest: number, highest: number, usual: number): number {
  return Number.isFinite(value) ? clamp(value as number, lowest, highest) : usual;
}

function usableColours(colours: unknown): string[] {
  const given = Array.isArray(colours) ? colours.map((colour) => String(colour).trim()) : [];
  const usable = given.filter((colour) => /^#(?:[0-9a-f]{3}|[0-9a-f]{6})$/i.test(colour)).slice(0, MOST_COLOURS);
  return usable.length > 0 ? usable : DEFAULT_CONFETTI_COLOURS;
}

/** As many for each patch of the window as the usual area has. */
function baseParticleCount({ width, height }: ConfettiOptions['area']): number {
  const share = (width * height) / (DEFAULT_CONFETTI_AREA.width * DEFAULT_CONFETTI_AREA.height);
  return Math.round(clamp(CONFETTI_BASE_PARTICLE_COUNT * Math.sqrt(share), 44, 180));
}

export function normaliseConfettiOptions(request: ConfettiRequest = {}): ConfettiOptions {
  const area = {
    width: within(request.area?.width, 10, 100, DEFAULT_CONFETTI_AREA.width),
    height: within(request.area?.height, 10, 100, DEFAULT_CONFETTI_AREA.height),
  };
  return {
    area,
    colours: usableColours(request.colours),
    duration: within(request.duration, 850, 3200, 1650 + 8.5 * area.height),
    gravity: within(request.gravity, 700, 1500, 1050),
    origin: { x: within(request.origin?.x, 0, 1, 0.5), y: within(request.origin?.y, 0, 1, 1) },
    particleCount: Math.round(within(request.particleCount, 36, 240, baseParticleCount(area))),
    scalar: within(request.scalar, 0.65, 1.6, 1),
    startVelocity: within(request.startVelocity, 360, 900, 680),
    zIndex: Math.round(within(request.zIndex, 1, 2147483000, 2147483000)),
  };
}
