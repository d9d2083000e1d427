/**
 * Overlays that show what happens at the moment leave the map with the network: they would show what is no longer so.
 * Their switches stay on, and bring them back.
 */
import { attempt } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import * as hooks from '../../map/map-hooks';
import { currentMap } from '../../map/map-view';
import { activeOverlays, isOverlayOn, isOverlayOnMap } from '../../map/overlays/active-overlays';
import { tileRenewal } from '../../map/overlays/overlay-drawing';
import { syncOverlays } from '../../map/overlays/sync-overlays';
import { showToast } from '../../ui/toasts';
import { overlayName } from '../overlay-layers';
import { overlayTable, radarRenewal } from '../overlay-table';
import { warnIfPartIsMissing } from '../service-failure';
import { showOverlay } from './overlay-kinds';
import { refreshLayersPanel } from './refresh-layers-panel';

const state = moduleState(() => ({ isOffline: false }));

/** Runs when the network changes, and when the settings are applied. */
export function applyConnectivityChange(): void {
  const wasOffline = state.isOffline;
  state.isOffline = !isOnline();
  document.documentElement.dataset.offline = state.isOffline ? 'on' : 'off';
  if (state.isOffline) suspend(!wasOffline);
  else resume(); // also what the start left out, before the network came
  refreshLayersPanel();
}

const wanted = (): string[] =>
  [...overlayTable.keys()].filter((key) => overlayTable.get(key)?.isLive && isOverlayOn(key));

/** Radar images and forecasts: their addresses change with the time, and what is shown stays until the new ones are there. */
export function followClock(): void {
  const renew = (): void => {
    if (!document.hidden) syncOverlays();
  };
  setInterval(renew, radarRenewal);
  document.addEventListener('visibilitychange', renew);
  const map = currentMap();
  map?.on('idle', () => {
    for (const [key, layer] of activeOverlays()) {
      if ('_url' in layer && tileRenewal(layer)) warnIfPartIsMissing(map, key);
    }
  });
}

/** Without a word, an empty map would read as one without fires. */
function suspend(isNews: boolean): void {
  const keys = wanted();
  for (const key of keys) if (isOverlayOnMap(key)) overlayLayers.get(key)?.remove();
  if (!isNews || keys.length === 0) return;
  const names = keys.map(overlayName).join(', ');
  showToast(translateText('Not shown without a connection: {names}', { names }), { type: 'warn', duration: 8000 });
}

function resume(): void {
  const map = currentMap();
  if (!map) return;
  for (const key of wanted()) {
    if (isOverlayOnMap(key)) continue;
    const layer = overlayLayers.get(key);
    void attempt('overlay-reconnect', () => (layer ? layer.addTo(map) : showOverlay(key)));
  }
}

hooks.applyConnectivityChange.connect(applyConnectivityChange);
