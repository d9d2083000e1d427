/** Drawings of the weather, in the colour of the text beside them. */
import { html, svg } from '../../ui/markup';

/**
 * Its base is at 17 on the grid of 24. The one below ends at 14, which leaves room for drops,
 * flakes or a bolt.
 */
const cloud = svg`<path d="M7 17h10a4 4 0 0 0 .6-7.95 5.5 5.5 0 0 0-10.5-1.3A4.7 4.7 0 0 0 7 17Z" />`;
const highCloud = svg`<path d="M7 14h10a3.7 3.7 0 0 0 .5-7.36 5.2 5.2 0 0 0-9.9-1.2A4.35 4.35 0 0 0 7 14Z" />`;

/**
 * Bare shapes, which rely on `weatherIcon` for their stroke. The flakes of the snow are lines
 * without length: the round caps set there make them visible as dots.
 */
export const weatherIcons = {
  sun: svg`
    <circle cx="12" cy="12" r="4" />
    <path d="M12 3v2M12 19v2M3 12h2M19 12h2M5.6 5.6l1.5 1.5M16.9 16.9l1.5 1.5M5.6 18.4l1.5-1.5M16.9 7.1l1.5-1.5" />
  `,
  partly: svg`
    <path d="M8.5 3v1.5M3.2 8.5h1.5M4.7 4.7l1.1 1.1M12.3 4.7l-1.1 1.1M5.4 10.6a3.6 3.6 0 1 1 6.1-3.6" />
    <path d="M9 20h8.3a3.4 3.4 0 0 0 .4-6.77 4.7 4.7 0 0 0-9-1.1A4 4 0 0 0 9 20Z" />
  `,
  cloud,
  rain: svg`${highCloud}<path d="M9 17l-1.2 3.5M13 17l-1.2 3.5M17 17l-1.2 3.5" />`,
  snow: svg`${highCloud}<path d="M8 17.5h0M12 17.5h0M16 17.5h0M10 21h0M14 21h0" stroke-width="2.4" />`,
  fog: svg`<path d="M4 8h16M4 12.5h16M4 17h16" />`,
  storm: svg`${highCloud}<path d="M12.5 12.5l-2.5 4h3.5l-2.5 4.5" />`,
};

/**
 * The grid stays at 24 whatever the size, so the lines scale too: at size 18 a stroke of 1.8 is
 * 1.35 pixels wide. Screen readers skip the drawing, so the text beside it must tell the weather.
 */
export const weatherIcon = (name: keyof typeof weatherIcons, size: number) => html`
  <svg
    viewBox="0 0 24 24"
    width=${size}
    height=${size}
    fill="none"
    stroke="currentColor"
    stroke-width="1.8"
    stroke-linecap="round"
    stroke-linejoin="round"
    aria-hidden="true"
  >
    ${weatherIcons[name]}
  </svg>
`;
