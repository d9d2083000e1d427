/** Brings the map into line with the view mode: its projection, sky, pitch and relief. */
import type { SkySpecification } from 'maplibre-gl';
import { recordError } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { showToast } from '../../ui/toasts';
import { currentMap, type MapView } from '../map-view';
import { enableRotationGestures } from './rotation';
import {
  currentViewMode,
  dropMapTerrain,
  getViewModeFlags,
  getViewModeMaxPitch,
  getViewModePitch,
  getViewModeProjection,
  maxPitchForTier,
  setCurrentViewMode,
  toggleViewModeAxis,
  type ViewMode,
} from './view-mode';

export const globeSky: SkySpecification = {
  'sky-color': '#0a1020',
  'horizon-color': '#5a7ba6',
  'sky-horizon-blend': 0.5,
  'atmosphere-blend': ['interpolate', ['linear'], ['zoom'], 0, 0.8, 5, 0.3, 7, 0],
};

export type Camera = ReturnType<typeof readCamera>;

export const readCamera = (map: MapView) => ({
  center: map.getCenter(),
  zoom: map.getZoom(),
  bearing: map.getBearing(),
  pitch: map.getPitch(),
});

export function applyViewModeLimits(mode: ViewMode): void {
  const map = currentMap();
  if (!map) return;
  try {
    map.setMaxPitch(getViewModeMaxPitch(mode, maxPitchForTier()));
    enableRotationGestures(map);
    if (mode !== 'terrain') dropMapTerrain(map);
  } catch {
    // A style that is still loading brings the limits itself when it is there.
  }
}

function setProjection(map: MapView, mode: ViewMode): void {
  const type = getViewModeProjection(mode);
  map.setProjection({ type });
  setSky(map, mode);
}

function setSky(map: MapView, mode: ViewMode): void {
  // Under the red filter, the bright rim of the globe would be the brightest thing on the screen.
  const isRed = document.documentElement.dataset.nightmode === 'red';
  const sky = isRed ? { ...globeSky, 'atmosphere-blend': 0 } : globeSky;
  // The renderer takes no sky as well, which its types don't know.
  map.setSky((getViewModeProjection(mode) === 'globe' ? sky : undefined) as SkySpecification);
}

/** To be called when the night mode changes. */
export function refreshSky(): void {
  try {
    const map = currentMap();
    if (map) setSky(map, currentViewMode());
  } catch {
    // A style that is still loading gets its sky when it is there.
  }
}

/** False when the graphics driver refuses the globe; the map is then on the plane. */
export function applyViewModeProjection(mode: ViewMode): boolean {
  const map = currentMap();
  if (!map) return false;
  try {
    setProjection(map, mode);
    return true;
  } catch (error) {
    if (!getViewModeFlags(mode).globe) return false;
    recordError(error, 'globe-projection');
    try {
      setProjection(map, 'flat');
    } catch {
      // The style's own projection stays, which is the plane.
    }
    return false;
  }
}

const isSameView = (map: MapView, { center, zoom, bearing, pitch }: Camera): boolean => {
  const now = readCamera(map);
  const isSame = (a: number, b: number) => Math.abs(a - b) < 1e-9;
  return (
    isSame(now.center.lat, center.lat) &&
    isSame(now.center.lng, center.lng) &&
    isSame(now.zoom, zoom) &&
    isSame(now.bearing, bearing) &&
    isSame(now.pitch, pitch)
  );
};

/** Shows the current mode at a place. A globe that the driver refuses becomes the same view without it. */
export function showViewMode(camera: Camera): void {
  const map = currentMap();
  if (!map) return;
  if (!applyViewModeProjection(currentViewMode()) && getViewModeFlags(currentViewMode()).globe) {
    setCurrentViewMode(toggleViewModeAxis(currentViewMode(), 'globe'));
    showToast(translateText('3D Globe is not supported by this device’s graphics driver.'), { type: 'warn' });
  }
  const mode = currentViewMode();
  applyViewModeLimits(mode);
  const view = { ...camera, pitch: getViewModePitch(mode, camera.pitch) };
  // A jump ends the gesture that the user may be making.
  if (!isSameView(map, view)) map.jumpTo(view);
}
