/** What plugins offer for a point of the map. */
import { formatCoordinate } from '../core/geo/coordinate-format';
import type { LatLng } from '../core/geo/lat-lng';
import { translateText } from '../core/i18n/translation';
import { toggleMapUi } from '../map/input/map-input';
import { showChooser } from '../ui/dialogs';
import type { PluginManager } from './manager';

/** For a long press, which otherwise hides the map's controls. False when no plugin has an entry. */
export function offerPluginEntries(manager: PluginManager, { lat, lng }: LatLng): boolean {
  const entries = manager.menuEntries();
  if (entries.length === 0) return false;
  const options = entries.map(({ label, select }) => ({
    label,
    icon: 'extension',
    value: () => select({ lat, lon: lng }),
  }));
  const hide = { label: translateText('Hide map controls'), icon: 'visibility', value: toggleMapUi };
  void showChooser({ title: formatCoordinate({ lat, lng }), options: [...options, hide] }).then((run) => run?.());
  return true;
}
