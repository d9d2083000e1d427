/** The heading in the coordinate box: the user's while GPS is on, else the map's. */
import { normalizeDegrees } from '../../core/geo/great-circle';
import { onMapRotated } from '../../map/map-hooks';
import { currentMap } from '../../map/map-view';
import { createThrottle } from '../../map/readouts/throttle';
import { gps, gpsChangeListeners } from '../position/gps-state';

export function renderHeadingReadout(): void {
  const readout = document.getElementById('sbHeading');
  const wrap = document.getElementById('sbHeadingWrap');
  if (!readout || !wrap) return;
  if (wrap.hidden) wrap.hidden = false;
  const heading = gps.gpsMode === 'off' ? null : gps.heading;
  const text = `${Math.round(normalizeDegrees(heading ?? currentMap()?.getBearing() ?? 0)) % 360}°`;
  if (readout.textContent === text) return;
  // A new text would cost the browser more than a changed one.
  if (readout.firstChild instanceof Text) readout.firstChild.data = text;
  else readout.textContent = text;
}

const refreshHeading = createThrottle(renderHeadingReadout).request;
onMapRotated.connect(refreshHeading);
gpsChangeListeners.add(refreshHeading);
