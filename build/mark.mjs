/** Lumeto's mark as an application icon: three strokes of light on a rounded tile. */
const THEMES = {
  dark: { tile: '#0b1117', tail: '#3d9eff', head: '#ffffff' },
  light: { tile: '#ffffff', tail: '#9ccbff', head: '#0a6cd6' },
};

const STROKES = [
  {
    from: [200.2, 332],
    to: [682, 512],
    path: 'M200.2 332C270.9 251.9 371.8 214 460.5 219.8C549.1 225.6 623.6 273.5 662 333.3C700.4 393.1 703.1 462.5 682 512',
  },
  {
    from: [823.8, 332],
    to: [427, 659.2],
    path: 'M823.8 332C857.8 433.2 840.1 539.6 790.8 613.5C741.4 687.3 662.8 727.9 591.8 731.3C520.8 734.6 459.3 702.2 427 659.2',
  },
  {
    from: [512, 872],
    to: [427, 364.8],
    path: 'M512 872C407.3 850.9 324 782.4 284.7 702.7C245.4 623 249.6 534.7 282.2 471.5C314.8 408.3 373.6 371.2 427 364.8',
  },
];

/** `margin` is the share of the canvas left free at each side: macOS wants one. */
export function drawIcon(theme, margin = 0) {
  const { tile, tail, head } = THEMES[theme];
  const size = 1024 * (1 - 2 * margin);
  const gradients = STROKES.map(
    ({ from, to }, index) =>
      `<linearGradient id="stroke-${index}" gradientUnits="userSpaceOnUse" x1="${from[0]}" y1="${from[1]}" x2="${to[0]}" y2="${to[1]}">` +
      `<stop stop-color="${tail}"/><stop offset="1" stop-color="${head}"/></linearGradient>`,
  );
  const strokes = STROKES.map(({ path }, index) => `<path d="${path}" stroke="url(#stroke-${index})"/>`);
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1024 1024" fill="none" stroke-width="92" stroke-linecap="round">
  <defs>${gradients.join('')}</defs>
  <g transform="translate(${1024 * margin} ${1024 * margin}) scale(${size / 1024})">
    <rect width="1024" height="1024" rx="232" fill="${tile}"/>
    <g transform="translate(26 -7) scale(0.95)">${strokes.join('')}</g>
  </g>
</svg>`;
}
