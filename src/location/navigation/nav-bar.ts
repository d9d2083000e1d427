/** The bar that says which way to go and how far it still is. */
import { cardinal16, formatBearingAt } from '../../core/geo/angles';
import { formatDistance } from '../../core/geo/distances';
import { normalizeDegrees } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { type TurnInstruction, turnInstruction } from '../../core/geo/travel';
import { showMapBar } from '../../ui/map-bars';
import { draw, html, nothing } from '../../ui/markup';
import type { Guidance } from './guidance';
import './nav-bar.css';

/** On a field of 24 by 24: the stem, and the triangle at its end. Turns to the left are mirrored. */
const arrows: Record<TurnInstruction['kind'], { stem: string; head: string }> = {
  straight: { stem: 'M12 21V8', head: 'M12 3L18 10L6 10Z' },
  slight: { stem: 'M9 21V15L14 10', head: 'M19 5L18.3 14.2L9.8 5.7Z' },
  turn: { stem: 'M8 21V14A4 4 0 0 1 12 10H17', head: 'M22 10L16 4L16 16Z' },
  sharp: { stem: 'M6 21V5L13 12', head: 'M18 17L17.2 7.8L8.8 16.2Z' },
  uturn: { stem: 'M16 21V10A4 4 0 0 0 8 10V13', head: 'M8 20L2 13L14 13Z' },
};

const arrow = ({ kind, side }: TurnInstruction) => html`
  <svg viewBox="0 0 24 24" width="24" height="24" aria-hidden="true">
    <g transform=${side === 'left' ? 'matrix(-1 0 0 1 24 0)' : nothing}>
      <path class="mv-stem" d=${arrows[kind].stem} />
      <path class="mv-head" d=${arrows[kind].head} />
    </g>
  </svg>
`;

/** The bar is rewritten with every movement of the compass: most of it stays the same. */
function write(text: string, ...ids: string[]): void {
  for (const id of ids) {
    const field = document.getElementById(id);
    if (field && field.textContent !== text) field.textContent = text;
  }
}

export function openNavBar(name: string, coordinates: string): void {
  write(name, 'navName');
  write(coordinates, 'navCoord');
  showGuidance(null);
  setNavExpanded(true);
  showMapBar('navBar', true);
}

export const hideNavBar = (): void => showMapBar('navBar', false);

/** Also a page action: the small bar leaves more of the map in sight. */
export function setNavExpanded(isExpanded: boolean): void {
  document.getElementById('navBar')?.classList.toggle('nav-open', isExpanded);
}

/**
 * Null while the way is unknown. Without a compass the arrow counts from the map's top, and the word is a direction. An old
 * position says so in `age`; then all that changes with the user's way is grey.
 */
export function showGuidance(
  guidance: (Guidance & { position: LatLng }) | null,
  heading: number | null = null,
  mapBearing = 0,
  age = '',
): void {
  document.getElementById('navBar')?.classList.toggle('is-old', age !== '');
  write(age, 'navAge', 'navAgeSm');
  if (!guidance) {
    write('–', 'navDist', 'navDistSm', 'navBearing', 'navBearingSm');
    write('—', 'navDirection');
    for (const id of ['navArrow', 'navArrowSm']) draw(id, nothing);
    return;
  }
  const { bearing, distance, position } = guidance;
  const turn = turnInstruction(normalizeDegrees(bearing - (heading ?? mapBearing)));
  for (const id of ['navArrow', 'navArrowSm']) draw(id, arrow(turn));
  write(formatDistance(distance), 'navDist', 'navDistSm');
  write(formatBearingAt(bearing, position), 'navBearing', 'navBearingSm');
  write(heading === null ? cardinal16(bearing) : turn.word, 'navDirection');
}
