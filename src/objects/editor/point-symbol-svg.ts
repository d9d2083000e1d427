/** The point symbols as the style editor shows them, in the colour of the text. */
import { html } from '../../ui/markup';

/**
 * Draws the shaft from y 21 up to `shaftEnd`, then moves to the head, whose text begins with the
 * end of the left barb and goes on in relative steps. `arrow(2, 4, '5 11l7-7 7 7')` runs from 5,
 * 11 to the tip at 12, 4 and down to 19, 11. The thicker arrows end the shaft half a unit below
 * the tip.
 */
const arrow = (width: number, shaftEnd: number, head: string) => html`
  <svg viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width=${width} stroke-linecap="round" stroke-linejoin="round">
    <path d=${`M12 21V${shaftEnd}M${head}`} />
  </svg>
`;

/**
 * The templates are made once and used again at each drawing. `pt_dot` must stay, as it stands in
 * for ids that have no drawing here.
 */
const drawings = new Map([
  ['pt_dot', html`<svg viewBox="0 0 24 24"><circle cx="12" cy="12" r="6.5" fill="currentColor" /></svg>`],
  [
    'pt_ring',
    html`<svg viewBox="0 0 24 24"><circle cx="12" cy="12" r="7" fill="none" stroke="currentColor" stroke-width="3" /></svg>`,
  ],
  [
    'pt_ring_dot',
    html`
      <svg viewBox="0 0 24 24">
        <circle cx="12" cy="12" r="7.5" fill="none" stroke="currentColor" stroke-width="2.4" />
        <circle cx="12" cy="12" r="2.6" fill="currentColor" />
      </svg>
    `,
  ],
  [
    'pt_crosshair',
    html`
      <svg viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-linecap="round">
        <circle cx="12" cy="12" r="6" stroke-width="2" />
        <path d="M12 1.5v4M12 18.5v4M1.5 12h4M18.5 12h4" stroke-width="2.2" />
      </svg>
    `,
  ],
  [
    'pt_target',
    html`
      <svg viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2">
        <circle cx="12" cy="12" r="8" />
        <circle cx="12" cy="12" r="4" />
        <circle cx="12" cy="12" r="1.4" fill="currentColor" stroke="none" />
      </svg>
    `,
  ],
  ['pt_arrow_thin', arrow(2, 4, '5 11l7-7 7 7')],
  ['pt_arrow', arrow(3, 4.5, '5 11l7-7 7 7')],
  ['pt_arrow_bold', arrow(4.2, 5, '5.5 11l6.5-6.5 6.5 6.5')],
]);

/** Any other pin gives the dot. */
export const pointSymbolSvg = (id: string) => drawings.get(id) ?? drawings.get('pt_dot');
