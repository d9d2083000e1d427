/** Opens the map where it was left, and keeps it whole when the page is resized or the network comes and goes. */
import { recordError } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { settings } from '../../core/settings/settings';
import { showToast } from '../../ui/toasts';
import { defaultBaseKey } from '../basemaps/basemap-table';
import { warnIfMapStaysBlank } from '../basemaps/blank-map-notice';
import { baseLayers, currentBaseKey } from '../basemaps/layer-catalogue';
import { setCurrentViewMode } from '../camera/view-mode';
import {
  applyConnectivityChange,
  followOwnPosition,
  prefetchViewportTiles,
  renderCenterReadout,
  updateElevationReadout,
} from '../map-hooks';
import { mapReady } from '../map-ready';
import { currentMap } from '../map-view';
import { makeBaseCurrent } from '../picker/basemap-switch';
import { installMapReadouts } from '../readouts/map-readouts';
import { forgetFailedTiles, noteFailedTile, retryFailedTiles } from '../renderer/failed-tiles';
import { scheduleMapNudges } from '../renderer/map-nudges';
import { styleBuiltOffline } from '../styles/style-built-offline';
import { reloadMapStyle } from '../styles/style-reload';
import { createMapView } from './map-creation';

const firstCentre = { lat: 39.8283, lng: -98.5795 };

/**
 * Kept outside scheduleResize so that a later call can cancel the timer of an earlier one.
 */
const state = moduleState(() => ({ resizeTimer: undefined as ReturnType<typeof setTimeout> | undefined }));

/** A basemap that the catalogue no longer has is replaced. */
export function storedBaseKey(): string {
  const key = settings.baseLayer || defaultBaseKey;
  // Keys with these prefixes pass without a look at the catalogue, because buildBasemapStyle
  // itself falls back to OpenStreetMap tiles when their style or archive isn't there.
  return /^(vector|archive):/.test(key) || baseLayers.has(key) ? key : 'osm';
}

/**
 * The basemap and the view mode must be set before createMapView, which reads both while it builds
 * the style and chooses the pitch.
 */
export function initMap(): void {
  makeBaseCurrent(storedBaseKey());
  setCurrentViewMode('flat');
  const { mapCenter: centre, mapZoom } = settings;
  // The renderer refuses places that aren't on the earth, and then there would be no map at any start.
  const isPlace = centre && Math.abs(centre.lat) <= 90 && Number.isFinite(centre.lng);
  // A stored zoom of 0 is finite and so is kept; null gives 4.
  createMapView(isPlace ? centre : firstCentre, Number.isFinite(mapZoom) ? Number(mapZoom) : 4);
  const map = currentMap();
  if (!map) return;
  warnIfMapStaysBlank();
  void mapReady().then(scheduleMapNudges);

  window.addEventListener('quarl:viewportchange', scheduleResize);
  // Together with the delay in scheduleResize the map is measured about 340 ms after the turn,
  // when the page has had time to take its new shape.
  window.addEventListener('orientationchange', () => setTimeout(scheduleResize, 260));
  window.addEventListener('online', () => void restoreConnection());
  window.addEventListener('offline', applyConnectivityChange);
  // Once there is a listener the renderer no longer prints errors itself, so those that
  // noteFailedTile lets through are printed here.
  map.on('error', (event) => {
    if (noteFailedTile(event)) console.error(event.error ?? event);
  });
  installMapReadouts();
  followOwnPosition();
}

/**
 * Each call restarts the wait: a burst of events leads to one resize, 80 ms after the last. The
 * map is looked up only then, as it may have been replaced meanwhile.
 */
function scheduleResize(): void {
  clearTimeout(state.resizeTimer);
  state.resizeTimer = setTimeout(() => {
    currentMap()?.invalidateSize();
    renderCenterReadout();
  }, 80);
}

/**
 * A style built offline is rebuilt as a whole; otherwise asking again for the failed tiles is
 * enough. The rebuild is awaited so that the centre and the prefetch belong to the new style.
 */
async function restoreConnection(): Promise<void> {
  applyConnectivityChange();
  if (styleBuiltOffline()) await rebuildStyle();
  else retryFailedTiles();
  const centre = currentMap()?.getCenter();
  if (centre) updateElevationReadout(centre);
  setTimeout(() => prefetchViewportTiles(false), 250);
}

/**
 * Errors end here, so restoreConnection still updates the elevation and prefetches tiles after a
 * failed rebuild.
 */
async function rebuildStyle(): Promise<void> {
  forgetFailedTiles();
  try {
    await reloadMapStyle(currentBaseKey());
  } catch (error) {
    recordError(error, 'basemap-reconnect');
    console.warn('[basemap] restore after reconnect failed', error);
    const message = translateText('Could not restore the basemap after reconnecting.');
    showToast(message, { type: 'warn', duration: 6000 });
  }
}
