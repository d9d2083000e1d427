/** The card of a compass, to be turned as a whole. Its field is 200 by 200. */
import { html, svg } from '../../ui/markup';

const turn = (angle: number): string => `rotate(${angle} 100 100)`;
const hours = Array.from({ length: 12 }, (_, index) => index * 30);
const names = ['N', 'NE', 'E', 'SE', 'S', 'SW', 'W', 'NW'];

export const compassCard = html`
  <svg viewBox="0 0 200 200" aria-hidden="true">
    <circle class="bh-ring" cx="100" cy="100" r="97" />
    ${hours.map((angle) => svg`<path class="bh-tick" d="M100 4V16" transform=${turn(angle)} />`)}
    ${names.map(
      (name, index) =>
        svg`<text class=${name === 'N' ? 'bh-north' : 'bh-name'} x="100" y="36" transform=${turn(index * 45)}>${name}</text>`,
    )}
  </svg>
`;
