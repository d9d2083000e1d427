/**
 * Names on the map the overlays that don't show all that they have there. Messages pass, and then a gap would read as
 * ground without rain, fires or floods.
 */
import { translateText } from '../../core/i18n/translation';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import { currentMap, type MapView } from '../../map/map-view';
import { isOverlayOn, isOverlayOnMap } from '../../map/overlays/active-overlays';
import { hasTileFailed } from '../../map/renderer/failed-tiles';
import { countTiles } from '../../map/renderer/renderer-internals';
import { noteInLegend } from '../../terrain/shading/map-legend';
import { isFeedFailing } from '../feeds/load-feed';
import { overlayName } from '../overlay-layers';
import { overlayTable } from '../overlay-table';
import { isFarOut } from '../service-failure';

function isIncomplete(map: MapView, key: string): boolean {
  if (overlayTable.get(key)?.kind === 'computed') return false; // the legend tells what elevation is missing
  if (!isOverlayOnMap(key)) return isOverlayOn(key); // it waits for the network
  const sources = [`gl-ov-${key}`, `gl-ov-${key}-dem`];
  return isFeedFailing(key) || isFarOut(key) || sources.some((id) => countTiles(map, id, hasTileFailed).failed > 0);
}

function nameIncomplete(): void {
  const map = currentMap();
  if (!map) return;
  const names = [...overlayLayers.keys()].filter((key) => isIncomplete(map, key)).map(overlayName);
  noteInLegend(names.length > 0 ? translateText('Not fully shown here: {names}', { names: names.join(', ') }) : '');
}

/** Whenever the map has drawn all that it can. */
export function followIncompleteOverlays(): void {
  currentMap()?.on('idle', nameIncomplete);
}
