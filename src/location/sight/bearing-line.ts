/** Bearing lines from the compass: asks how long the line should be, and opens it as a new map item. */
import { parseDistanceText } from '../../core/geo/distance-parse';
import { destinationPoint } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { settings } from '../../core/settings/settings';
import { wrapPoint } from '../../map/input/map-click';
import { openObjectEditor } from '../../objects/editor/edit-dialog';
import { qPrompt } from '../../ui/dialogs';
import { showToast } from '../../ui/toasts';
import { gps, shownFixAgeMs, staleAge } from '../position/gps-state';
import { positionTimeText, warnOfOldPosition } from '../position/old-position';

/** In metres; null when the user cancels. A text that is no length can be mended. */
export async function askLineLength(message: string, title: string): Promise<number | null> {
  const isMetric = settings.distUnit === 'metric';
  let typed: string | null = isMetric ? '1 km' : '0.5 mi';
  for (;;) {
    typed = await qPrompt(message, {
      title,
      defaultValue: typed,
      placeholder: translateText('Example: 500 m, 1 km, 0.5 mi, 1000 ft'),
      okLabel: translateText('Create line'),
    });
    if (typed === null) return null;
    const length = parseDistanceText(typed, isMetric ? 1000 : 804.672);
    if (length !== null) return length;
    const warning = translateText('Enter a distance like 500 m, 1 km, 0.5 mi, or 1000 ft');
    showToast(warning, { type: 'warn' });
  }
}

/** Where a line begins. */
export type Origin = {
  point: LatLng;
  /** Of the user's position, when they may have left it since. */
  seenAt?: number;
};

export function ownOrigin(): Origin | null {
  const age = shownFixAgeMs() ?? 0;
  return gps.ownPosition && { point: gps.ownPosition.getLatLng(), ...(age > staleAge && { seenAt: Date.now() - age }) };
}

export function openBearingLine(line: {
  from: Origin;
  /** True, in degrees. */
  bearing: number;
  length: number;
  name: string;
  desc: string;
}): void {
  const { bearing, length, name, desc } = line;
  const { point, seenAt } = line.from;
  openObjectEditor({
    type: 'bearing',
    latlng: point,
    latlngs: [point, wrapPoint(destinationPoint(point, bearing, length))],
    color: '#facc15',
    name,
    desc: seenAt ? `${desc}\n${positionTimeText(seenAt)}` : desc,
    bearing: bearing.toFixed(1),
    length: Math.round(length),
  });
  if (seenAt) warnOfOldPosition(Date.now() - seenAt, translateText('Bearing line'));
}
