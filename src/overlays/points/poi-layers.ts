/**
 * Draws the styles of points: from the archive of points where this deployment has one, else from what was gathered or
 * imported.
 */
import { attempt } from '../../core/error-log';
import { host } from '../../core/host';
import { moduleState } from '../../core/module-state';
import { longerPause } from '../../core/service-requests';
import { services } from '../../core/services';
import { runLater } from '../../core/timing';
import { applyStyleTweaks } from '../../map/map-hooks';
import { currentMap } from '../../map/map-view';
import { renderStyleTweakList } from '../../map/picker/stack-hooks';
import { openPoiArchive } from '../../offline/downloads/poi-archive';
import { isStyleTweakActive } from '../tweaks/tweak-choice';
import { addTweakLayers, removeTweakLayers } from '../tweaks/tweak-layers';
import { gatherPoiRegion, isViewGathered } from './gather';
import { isOverpassStyle, type OverpassStyleKey, overpassStyles } from './overpass-styles';
import { loadOverpassStores } from './poi-store';
import { featuresNear, overpassSource, refreshOverpassSources, showOverpassStyles } from './poi-view';

const archiveSource = 'ql-pois-pmt';
const attribution = '© OpenStreetMap contributors';

const state = moduleState(() => ({ archiveUrl: null as string | null, gathering: Promise.resolve() }));

export const hasPoiArchive = (): boolean => state.archiveUrl !== null;

/**
 * Opens the archive; the styles that are on the map are then drawn from it. `pause` is the one after the failure before
 * this attempt.
 */
export async function initPoiTiles(pause = 0): Promise<void> {
  state.archiveUrl = await openPoiArchive({
    remoteUrl: services.poiArchive,
    bundledUrl: services.shippedPoiArchive,
    native: host().kind !== 'web',
  });
  if (!hasPoiArchive()) {
    if (services.poiArchive || services.shippedPoiArchive) openLater(longerPause(pause));
    return;
  }
  removeTweakLayers(isOverpassStyle);
  applyStyleTweaks();
  renderStyleTweakList();
}

/** When the network is back, or after the pause: a browser with a weak signal takes itself for online. */
function openLater(pause: number): void {
  const open = (): void => {
    cancel();
    window.removeEventListener('online', open);
    void initPoiTiles(pause);
  };
  const cancel = runLater(open, pause);
  window.addEventListener('online', open);
}

export function addOverpassLayers(tweaks: readonly string[]): void {
  const styles = tweaks.filter(isOverpassStyle);
  for (const style of styles) {
    if (state.archiveUrl) addArchiveLayers(style, state.archiveUrl);
    else addStoreLayers(style);
  }
  if (hasPoiArchive()) return;
  currentMap()?.on('moveend', refreshOverpassSources); // the map keeps one of the same listeners
  void showOverpassStyles(styles);
}

function addArchiveLayers(style: OverpassStyleKey, url: string): void {
  const map = currentMap();
  if (!map?.getSource(archiveSource)) map?.addSource(archiveSource, { type: 'vector', url, attribution });
  const layers = overpassStyles[style].layers(archiveSource);
  addTweakLayers(
    style,
    layers.map((layer) => ({ ...layer, id: `${layer.id}-pmt`, 'source-layer': style })),
  );
}

function addStoreLayers(style: OverpassStyleKey): void {
  const map = currentMap();
  const source = overpassSource(style);
  if (!map?.getSource(source)) {
    map?.addSource(source, { type: 'geojson', data: { type: 'FeatureCollection', features: [] }, attribution });
  }
  addTweakLayers(style, overpassStyles[style].layers(source));
}

/**
 * For a style that the user has just turned on: without any points here it would show nothing. A style that is turned on
 * while another is being gathered has its turn after that.
 */
export function gatherFirstPoints(style: string): Promise<void> {
  if (hasPoiArchive() || !isOverpassStyle(style)) return Promise.resolve();
  state.gathering = state.gathering.then(() => attempt('gather-first-points', () => gatherMissing(style)));
  return state.gathering;
}

async function gatherMissing(style: OverpassStyleKey): Promise<void> {
  await loadOverpassStores([style]);
  const isMissing = featuresNear(style).length === 0 && !isViewGathered(style);
  if (isMissing && isStyleTweakActive(style)) await gatherPoiRegion();
}
