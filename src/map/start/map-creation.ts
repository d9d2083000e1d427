/** Creates the page's map and connects everything to it that belongs to every map. */
import { Map as RendererMap, setMaxParallelImageRequests } from 'maplibre-gl';
import '../renderer/renderer-worker';
import 'maplibre-gl/dist/maplibre-gl.css';
import { type DeviceProfile, getDeviceProfile } from '../../core/device-profile';
import { attempt } from '../../core/error-log';
import { toLatLng } from '../../core/geo/geo-helpers';
import type { PointInput } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { isDesktopLayout } from '../../ui/sheets';
import { currentBaseKey } from '../basemaps/layer-catalogue';
import { installRotateButton } from '../camera/rotation';
import { isTerrainMode, maxPitchForTier } from '../camera/view-mode';
import { mapMaxZoom } from '../camera/zoom-limits';
import { installGestures } from '../input/map-gestures';
import { installMapInput } from '../input/map-input';
import {
  applyCircularScale,
  applyStyleTweaks,
  initDesktopShell,
  installMissingImageResolver,
  publishMap,
} from '../map-hooks';
import { mapReady, markMapReady } from '../map-ready';
import { currentMap, type MapView, setCurrentMap } from '../map-view';
import { applyNightShade } from '../overlays/night-shade';
import { scaleControl } from '../readouts/scale-bar';
import { attachLatLngApi } from '../renderer/map-adapter';
import { rasterFadeMs } from '../renderer/raster-tile-size';
import { _tuneTerrainQuality, _tuneTileCoverage, watchWebglContext } from '../renderer/renderer-internals';
import { transformMapRequest } from '../renderer/request-transform';
import { installAppTileHalo } from '../renderer/tile-halo';
import { registerMapProtocols } from '../renderer/url-schemes';
import { buildBasemapStyle, isShippedStyle } from '../styles/basemap-style';
import { stripTerrainFromStyle } from '../styles/resolve-style';
import { reapplyMapState } from '../styles/restore-map-state';

/** Replaces the map that is there. */
export function createMapView(centre: PointInput, zoom = 4): void {
  removeMap();
  registerMapProtocols();
  const profile = getDeviceProfile({ deep: true });
  setMaxParallelImageRequests(profile.severe ? 16 : profile.constrained ? 24 : 32);
  const map = attachLatLngApi(createRenderer(centre, zoom, profile));
  setCurrentMap(map);
  map.getCanvas().dataset.i18nAriaLabel = 'ui.map'; // follows the language from here on
  installGestures(map);
  publishMap(map);

  _tuneTileCoverage(profile);
  map.on('terrain', () => _tuneTerrainQuality(profile));
  installAppTileHalo();
  installMissingImageResolver(map);
  watchWebglContext(map, 'gl-map');
  setTimeout(() => map === currentMap() && map.invalidateSize(), 60);
  map.addControl(scaleControl, 'bottom-left');
  map.on('style.load', () => applyNightShade(map));
  // Before the first tiles, which would otherwise be read and drawn twice
  map.once('style.load', () => void attempt('style tweaks', applyStyleTweaks));
  completeWhenReady(map);
  installMapInput(map);
  if (isDesktopLayout()) void initDesktopShell(); // a phone can do without until the page is idle
}

function removeMap(): void {
  try {
    currentMap()?.remove();
  } catch {
    // A map that failed half-way can't be cleaned up; the new one takes its place.
  }
  setCurrentMap(null);
}

function createRenderer(centre: PointInput, zoom: number, profile: DeviceProfile): RendererMap {
  const { lat, lng } = toLatLng(centre);
  const isFlat = !isTerrainMode();
  const style = buildBasemapStyle(currentBaseKey());
  return new RendererMap({
    container: 'map3d',
    style: isFlat ? stripTerrainFromStyle(style) : style,
    validateStyle: !isShippedStyle(currentBaseKey()),
    center: [lng, lat],
    zoom,
    pitch: isFlat ? 0 : 50,
    maxPitch: isFlat ? 0 : maxPitchForTier(profile),
    bearing: 0,
    minZoom: 0,
    maxZoom: mapMaxZoom,
    maxTileCacheSize: profile.gl3dCacheSize,
    maxTileCacheZoomLevels: profile.gl3dCacheZoomLevels,
    fadeDuration: rasterFadeMs,
    refreshExpiredTiles: false,
    renderWorldCopies: true,
    transformRequest: transformMapRequest,
    attributionControl: false,
    locale: { 'Map.Title': translateText('Map') },
    canvasContextAttributes: {
      antialias: false,
      preserveDrawingBuffer: false,
      powerPreference: 'high-performance',
      failIfMajorPerformanceCaveat: false,
    },
  });
}

/** On a network that neither delivers tiles nor fails, the first load may take minutes: start-up's patience counts. */
function completeWhenReady(map: MapView): void {
  let isComplete = false;
  const complete = () => {
    if (isComplete || map !== currentMap() || !map.getStyle()) return;
    isComplete = true;
    completeMap(map);
  };
  map.once('load', () => setTimeout(complete)); // the first frame is shown first
  void mapReady().then(complete);
}

/** What can only be done once there is a style. */
function completeMap(map: MapView): void {
  installRotateButton(map);
  reapplyMapState();
  markMapReady();
  applyCircularScale();
}
