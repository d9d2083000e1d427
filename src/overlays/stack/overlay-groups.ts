/** The overlays that the user can choose from, in groups. */
import { translateText } from '../../core/i18n/translation';
import { isOnline } from '../../core/network';
import { services } from '../../core/services';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import { describeOverlay } from '../../map/overlays/overlay-drawing';
import { type MenuGroup, overlayGroups } from '../../map/picker/stack-hooks';
import { type Overlay, overlayGroupTitles, overlayTable } from '../overlay-table';

const places = { first: 0, last: 2 };
const placeOf = ([, { place }]: [string, Overlay]): number => (place ? places[place] : 1);

/** Whether this app and this deployment can draw it: a switch must do something. */
function canBeShown(key: string, overlay: Overlay): boolean {
  if (overlay.kind === 'computed') return overlay.toggle.exists();
  if (overlay.kind === 'feed') return services[overlay.host] !== '';
  const layer = overlayLayers.get(key);
  return layer !== undefined && describeOverlay(key, layer) !== undefined;
}

export const listOverlayGroups = (): MenuGroup[] =>
  Object.entries(overlayGroupTitles)
    .map(([group, title]) => ({
      label: translateText(title),
      items: [...overlayTable]
        .filter(([key, overlay]) => overlay.group === group && canBeShown(key, overlay))
        .sort((a, b) => placeOf(a) - placeOf(b))
        .map(([key, { label, icon, isLive }]) => ({
          key,
          label: translateText(label),
          icon,
          tag: isLive ? ('online' as const) : undefined,
        })),
    }))
    .filter(({ items }) => items.length > 0);

/** Without a network, live overlays would show what is no longer so. */
export const isOfferedNow = (key: string): boolean => isOnline() || !overlayTable.get(key)?.isLive;

overlayGroups.connect(listOverlayGroups);
