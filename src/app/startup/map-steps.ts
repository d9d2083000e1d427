/*
 * Takes the map through start-up: `registerProtocols` gives MapLibre its PMTiles protocol,
 * `createMap` sets up the layers and then the map, and `waitForFirstTiles` holds the splash screen
 * until there is something to see. A protocol or map that fails is recorded and not thrown, so the
 * caller goes on with its next step. The progress bar moves from 20 to 72 to 92 along the way.
 */
import { addProtocol } from 'maplibre-gl';
import { registerPmtilesProtocol } from '../../archives/archive-reader';
import { requestPersistentStorage } from '../../archives/storage-status';
import { markBootStep, timeBootPhase, timeBootPhaseSync } from '../../core/boot-trace';
import { attempt, recordError } from '../../core/error-log';
import { host } from '../../core/host';
import { translateText } from '../../core/i18n/translation';
import { wait } from '../../core/timing';
import { initBaseLayers } from '../../map/basemaps/layer-catalogue';
import { loadProviderKeys } from '../../map/keyed/provider-keys';
import { mapReady, markMapReady } from '../../map/map-ready';
import { initMap } from '../../map/start/map-start';
import { initOverlayLayers } from '../../overlays/overlay-layers';
import { showToast } from '../../ui/toasts';
import { hideBootSplash, setBootProgress } from './boot-screen';

export function registerProtocols(): void {
  try {
    registerPmtilesProtocol({ addProtocol });
  } catch (error) {
    recordError(error, 'pmtiles-protocol');
    console.error('[pmtiles protocol]', error);
  }
  void requestPersistentStorage();
}

function initLayers(): void {
  initBaseLayers();
  initOverlayLayers();
}

/** A device that can't draw the map still gives access to the settings and the user's data. */
function startMap(): void {
  try {
    timeBootPhaseSync('initMap', initMap);
  } catch (error) {
    recordError(error, 'map-start');
    const message = translateText(
      'This device could not start the map. Reload the page, or update the browser. Your data is still stored.',
    );
    showToast(message, { type: 'error', duration: 20_000 });
  }
}

export function createMap(): void {
  setBootProgress(20, 'Preparing map…');
  timeBootPhaseSync('initLayers', initLayers);
  startMap();
  // Neither of these two is awaited: `createMap` returns while the keys and the window chrome may
  // still be loading.
  void attempt('provider-keys', loadProviderKeys);
  void attempt('window-chrome-init', async () => {
    // Imported inside the condition, so that other hosts never load the module.
    if (host().kind === 'desktop') (await import('./window-chrome')).showWindowChrome();
  });
}

/** Without a network and without stored tiles the map never reports its first load: start-up waits 4 s at most. */
export async function waitForFirstTiles(): Promise<void> {
  setBootProgress(72, 'Loading map…');
  await timeBootPhase('firstTilesReady', () => Promise.race([mapReady(), wait(4000)]));
  await wait(60);
  setBootProgress(92, 'Almost ready…');
  hideBootSplash();
  markBootStep('splashHidden');
  // Runs after the time limit too, so a map marked ready may not have drawn a tile yet.
  markMapReady();
}
