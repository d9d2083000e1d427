/** The ball by which people of the team are marked on the map. */
import { html, nothing, svg } from '../../ui/markup';

type Rgb = [number, number, number];

/** Cyan for what is no colour. */
export function parseHexColor(color: string): Rgb {
  const digits = color.replace('#', '');
  const long = digits.length < 6 ? digits.replace(/./g, '$&$&') : digits;
  if (!/^[0-9a-f]{6}/i.test(long)) return [0, 255, 255];
  return [0, 2, 4].map((start) => Number.parseInt(long.slice(start, start + 2), 16)) as Rgb;
}

const toHex = (color: Rgb): string => color.map((part) => part.toString(16).padStart(2, '0')).join('');

/** From one colour (0) to another (1). */
export const mixColor = (from: Rgb, to: Rgb, fraction: number): string =>
  `#${toHex(from.map((part, index) => Math.round(part + (to[index] - part) * fraction)) as Rgb)}`;

/** Degrees on a map that is turned by `bearing`. */
export const relativeHeading = (heading: unknown, bearing: number): number =>
  Number.isFinite(heading) ? ((((heading as number) - (bearing || 0)) % 360) + 360) % 360 : 0;

/** The tick shows where the person goes. Without a rotation there is none. */
export function peerBallSvg(color: string, rotation: number | null, size: number) {
  const rgb = parseHexColor(color);
  const id = `ql-ball-${toHex(rgb)}`;
  const tick = (angle: number) => svg`
    <g transform="rotate(${angle.toFixed(1)} 12 12)">
      <line x1="12" y1="3" x2="12" y2="21" stroke="#fff" stroke-opacity="0.6" stroke-width="1.3"></line>
      <rect x="10.7" y="1.6" width="2.6" height="3.6"></rect>
      <rect x="10.7" y="18.8" width="2.6" height="3.6"></rect>
    </g>`;
  return html`
    <svg class="peer-ball" width=${size} height=${size} viewBox="0 0 24 24" aria-hidden="true">
      <radialGradient id=${id} cx="0.4" cy="0.36" r="0.72">
        <stop offset="0" stop-color=${mixColor(rgb, [255, 255, 255], 0.45)}></stop>
        <stop offset="0.6" stop-color=${mixColor(rgb, rgb, 0)}></stop>
        <stop offset="1" stop-color=${mixColor(rgb, [0, 0, 0], 0.35)}></stop>
      </radialGradient>
      <circle cx="12" cy="12" r="10" fill="url(#${id})" stroke="#000" stroke-width="1.8"></circle>
      ${rotation === null ? nothing : tick(rotation)}
    </svg>`;
}
