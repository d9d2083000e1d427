/** A line from the user's position in the direction that they face. */

import { getMagneticDeclination } from '../../core/geo/declination';
import { formatDistance } from '../../core/geo/distances';
import { normalizeDegrees } from '../../core/geo/great-circle';
import { translateText } from '../../core/i18n/translation';
import { loadedAction, pageAction } from '../../ui/page-actions';
import { showToast } from '../../ui/toasts';
import { startCompass } from '../follow/compass';
import { gps } from '../position/gps-state';
import { askLineLength, openBearingLine, ownOrigin } from './bearing-line';

const closeAddMenu = loadedAction('closeAddMenu');
const toggleGPS = pageAction('toggleGPS');

/**
 * Position and heading are both read before the length is asked for, so a user who turns while the
 * dialog is open still gets the line of the press.
 */
export async function startBearingFromHeading(): Promise<void> {
  closeAddMenu();
  const from = ownOrigin();
  const { heading } = gps;
  // Compared with null, since a heading of 0 is due north and valid.
  if (!from || heading === null) {
    // GPS is switched on only if it is off; with GPS on, or a position but no heading, the compass
    // is started instead.
    if (!from && gps.gpsMode === 'off') void toggleGPS();
    else startCompass(); // some browsers want to be asked by a press
    showToast(translateText('Enable GPS and wait for a compass heading'), { type: 'warn' });
    return;
  }
  const length = await askLineLength(
    translateText('How long should the heading line be?'),
    translateText('Bearing from heading'),
  );
  if (length === null) return;
  // The heading counts from true north. With a heading of 10 and a declination of 15 the
  // difference is -5, which becomes 355.
  const magnetic = normalizeDegrees(heading - getMagneticDeclination(from.point.lat, from.point.lng));
  const desc = translateText(
    'Created from current GPS heading.\nTrue bearing: {v}°\nMagnetic approx: {v2}°\nLength: {formatDist}',
    { v: heading.toFixed(1), v2: magnetic.toFixed(1), formatDist: formatDistance(length) },
  );
  openBearingLine({ from, bearing: heading, length, name: `Heading line ${Math.round(heading) % 360}°`, desc });
}
