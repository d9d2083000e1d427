/** The overlays that the user can choose from, in groups. */
import { markForTranslation, translateText } from '../../core/i18n/translation';
import { isOnline } from '../../core/network';
import { services } from '../../core/services';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import { liveOverlayKeys } from '../../map/overlays/active-overlays';
import { describeOverlay } from '../../map/overlays/overlay-drawing';
import { type MenuGroup, overlayGroups } from '../../map/picker/stack-hooks';
import { overlayName } from '../../offline/tiles/overlay-hooks';
import { overlayTable } from '../overlay-table';
import { hasOverlayKind } from './overlay-kinds';

const groups: [title: string, keys: string[]][] = [
  [
    markForTranslation('Terrain'),
    ['hillshade', 'usgsShadedRelief', 'usgs3depTint', 'slopeAngle', 'slopeAspect', 'sunShade', 'terrainBands'],
  ],
  [markForTranslation('Topographic / Reference'), ['utmGrid', 'usgsQuadIndex', 'esriRef']],
  [markForTranslation('Route Discovery'), ['publiclands', 'snowPistes']],
  [markForTranslation('Water & marine'), ['openseamap', 'usgsHydroCached', 'maritimeLimits', 'usgsWatersheds']],
  [
    markForTranslation('Weather & hazards'),
    ['windPlot', 'nexradRadar', 'smoke', 'wildfire', 'fireHotspots', 'avalanche', 'snowDepth'],
  ],
  [markForTranslation('Trails & recreation (US)'), ['usfsTrails', 'tnmTrails', 'usfsMvum', 'usfsRecSites']],
  [markForTranslation('Access & transport (US)'), ['usfsRoads', 'tnmRoads']],
  [markForTranslation('Land status (US)'), ['tnmWilderness']],
  [markForTranslation('Water & hazards (US)'), ['femaFlood', 'earthquakes']],
  [markForTranslation('Ground cover (US)'), ['nlcdLandCover', 'cdlCropland']],
  [markForTranslation('Field data (US)'), ['gnisNames', 'blmPlss', 'nwiWetlands', 'reservations', 'huntUnits']],
];

/** Whether this app and this deployment can draw it: a switch must do something. */
function canBeShown(key: string): boolean {
  const overlay = overlayTable.get(key);
  if (overlay?.kind === 'computed') return hasOverlayKind(key);
  if (overlay?.kind === 'feed') return services[overlay.host] !== '';
  const layer = overlayLayers.get(key);
  return layer !== undefined && describeOverlay(key, layer) !== undefined;
}

export const listOverlayGroups = (): MenuGroup[] =>
  groups
    .map(([title, keys]) => ({
      label: translateText(title),
      items: keys.filter(canBeShown).map((key) => ({
        key,
        label: overlayName(key),
        icon: overlayTable.get(key)?.icon,
        tag: liveOverlayKeys.has(key) ? ('online' as const) : undefined,
      })),
    }))
    .filter(({ items }) => items.length > 0);

/** Without a network, live overlays would show what is no longer so. */
export const isOfferedNow = (key: string): boolean => isOnline() || !liveOverlayKeys.has(key);

overlayGroups.connect(listOverlayGroups);
