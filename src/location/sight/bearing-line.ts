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

export function openBearingLine(line: {
  from: LatLng;
  /** True, in degrees. */
  bearing: number;
  length: number;
  name: string;
  desc: string;
}): void {
  const { from, bearing, length, name, desc } = line;
  openObjectEditor({
    type: 'bearing',
    latlng: from,
    latlngs: [from, wrapPoint(destinationPoint(from, bearing, length))],
    color: '#facc15',
    name,
    desc,
    bearing: bearing.toFixed(1),
    length: Math.round(length),
  });
}
