/** The user's position as a text for others, in every coordinate format that they may need. */
import { formatCoordinateAs } from '../../core/geo/coordinate-format';
import { formatDistance } from '../../core/geo/distances';
import { haversineDistance, initialBearing } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { services } from '../../core/services';
import { currentMap } from '../../map/map-view';
import { closeAddMenu } from '../../objects/drawing/tools-sheet';
import { copyText } from '../../ui/copy-text';
import { showToast } from '../../ui/toasts';
import { gps, isPositionOld, shownFixAgeMs } from '../position/gps-state';
import { positionTimeText } from '../position/old-position';

export function fieldLocationText(point: LatLng, title = 'Field location'): string {
  const formats = (['dd', 'dms', 'utm', 'mgrs'] as const).map(
    (format) => `${format.toUpperCase()}: ${formatCoordinateAs(point, format)}`,
  );
  return [title, ...formats, ...wayFromMe(point), `Map: ${mapLink(point)}`].join('\n');
}

function wayFromMe(point: LatLng): string[] {
  const me = gps.ownPosition?.getLatLng();
  if (!me) return [];
  const bearing = Math.round(initialBearing(me, point)) % 360;
  return [`From me: ${formatDistance(haversineDistance(me, point))} · ${bearing}° true`];
}

function mapLink({ lat, lng }: LatLng): string {
  const [latitude, longitude] = [lat.toFixed(6), lng.toFixed(6)];
  return `${services.sharedMap}?mlat=${latitude}&mlon=${longitude}#map=16/${latitude}/${longitude}`;
}

export async function shareFieldLocation(): Promise<void> {
  closeAddMenu();
  const own = gps.ownPosition?.getLatLng();
  const point = own ?? currentMap()?.getCenter();
  if (!point) return;
  const title = own ? 'My QUARLITH field location' : 'QUARLITH map-center location';
  // Others would look for the user where they no longer are.
  const time = own && isPositionOld() ? [positionTimeText(Date.now() - (shownFixAgeMs() ?? 0))] : [];
  const text = [fieldLocationText(point, title), ...time].join('\n');
  try {
    await navigator.share({ title: translateText('QUARLITH field location'), text });
  } catch {
    // Without a share sheet, and after it was cancelled, the text is on the clipboard.
    const isCopied = await copyText(text);
    const message = isCopied ? translateText('Field location copied') : translateText('Could not copy coordinates');
    showToast(message, { type: 'warn', duration: 2500 }); // nothing else on the screen tells
  }
}
