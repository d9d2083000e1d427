/** Puts a basemap's style on the map. The place on show stays, and what the app has drawn comes back. */
import type { ErrorEvent, StyleSpecification } from 'maplibre-gl';
import { moduleState } from '../../core/module-state';
import { currentViewMode, dropMapTerrain, viewModeUsesTerrain } from '../camera/view-mode';
import { readCamera, showViewMode } from '../camera/view-mode-limits';
import { currentMap, type MapView } from '../map-view';
import { refreshTerrainSource } from '../renderer/terrain-source';
import { isShippedStyle } from './basemap-style';
import { resolveBasemapStyle } from './resolve-style';
import { reapplyMapState } from './restore-map-state';

const state = moduleState(() => ({
  reloads: 0,
  latest: { key: '', reload: Promise.resolve() },
  endWaiting: () => {},
}));

/**
 * True when the style is on the map, false when a newer one has taken its place. Rejects when the renderer refuses the
 * style; the map is then empty.
 */
export function setStyleAndWait(map: MapView, style: StyleSpecification, validate = true): Promise<boolean> {
  state.endWaiting();
  return new Promise((resolve, reject) => {
    const settle = (report: () => void) => {
      map.off('style.load', onLoad);
      map.off('error', onError);
      state.endWaiting = () => {};
      report();
    };
    const onLoad = () => settle(() => resolve(true));
    // Errors of sources and tiles are not the style's.
    const onError = (event: ErrorEvent) => {
      if (!('sourceId' in event)) settle(() => reject(event.error));
    };
    map.on('style.load', onLoad);
    map.on('error', onError);
    state.endWaiting = () => settle(() => resolve(false));
    // With the usual comparison, a style that equals the one on the map would report nothing.
    map.setStyle(style, { diff: false, validate });
  });
}

/** Ends the running reload, unless its style is on the map already. */
export function cancelStyleReload(): void {
  state.reloads++;
  state.latest = { key: '', reload: Promise.resolve() };
}

/** A newer reload ends an older one, which then changes nothing more. With the same key, it settles as the newer one. */
export function reloadMapStyle(key: string): Promise<void> {
  cancelStyleReload();
  const reload = replaceStyle(key);
  state.latest = { key, reload };
  return reload;
}

async function replaceStyle(key: string): Promise<void> {
  const map = currentMap();
  if (!map) return;
  const reload = state.reloads;
  const isNewest = () => reload === state.reloads;
  const successor = () => (state.latest.key === key ? state.latest.reload : undefined);

  if (viewModeUsesTerrain(currentViewMode())) await refreshTerrainSource();
  const style = await resolveBasemapStyle(key).catch((error) => {
    if (isNewest()) throw error;
  });
  if (!style || !isNewest()) return successor();
  const camera = readCamera(map);
  dropMapTerrain(map);
  if (!(await setStyleAndWait(map, style, !isShippedStyle(key)))) return successor();
  showViewMode(camera);
  reapplyMapState();
}
