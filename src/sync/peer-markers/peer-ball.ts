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

/**
 * A white line through the ball with black ends. Its points are worked out here: a turned group would cost the browser
 * something in each frame while the map moves.
 */
function tick(degrees: number) {
  const angle = (degrees * Math.PI) / 180;
  const at = (radius: number): string =>
    `${(12 + radius * Math.sin(angle)).toFixed(2)} ${(12 - radius * Math.cos(angle)).toFixed(2)}`;
  return svg`
    <path class="peer-tick" d="M${at(9)}L${at(-9)}" stroke="#fff" stroke-opacity="0.6" stroke-width="1.3"></path>
    <path d="M${at(10.4)}L${at(6.8)}M${at(-6.8)}L${at(-10.4)}" stroke="#000" stroke-width="2.6"></path>`;
}

/** The tick shows where the person goes. Without a rotation there is none. */
export function peerBallSvg(color: string, rotation: number | null, size: number) {
  const rgb = parseHexColor(color);
  const id = `ql-ball-${toHex(rgb)}`;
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
