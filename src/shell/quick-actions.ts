/** What the page's buttons do with the map at once: its centre's readout, the camera, a marker at one's position. */

import { formatCoordinate } from '../core/geo/coordinate-format';
import { translateText } from '../core/i18n/translation';
import { moduleState } from '../core/module-state';
import { closeGpsActionsMenu } from '../location/follow/gps-actions-menu';
import { classifyLocationError, type PositionFix } from '../location/position/fixes';
import { gps } from '../location/position/gps-state';
import { showLocationProblem } from '../location/position/location-problem';
import { getCurrentFix, warnIfStalePosition } from '../location/position/position-watch';
import { currentMap } from '../map/map-view';
import { openObjectEditor } from '../objects/editor/edit-dialog';
import { copyText } from '../ui/copy-text';
import { renderCenterReadout, showText } from './center-readout';

type Timer = ReturnType<typeof setTimeout>;

const state = moduleState(() => ({
  cycleStep: 0,
  cycleReset: undefined as Timer | undefined,
}));

const cycleZooms = [14, 17, 11];
/** The middle of the contiguous United States, at a zoom that shows them whole. */
const overview = { center: [-98.5795, 39.8283] as [number, number], zoom: 4 };
const pointZoom = 15;

export async function copyCenterCoords(): Promise<void> {
  const map = currentMap();
  if (!map) return;
  const isCopied = await copyText(formatCoordinate(map.getCenter()));
  showText('#sbCoords', isCopied ? translateText('Copied ✓') : translateText('Copy failed'));
  setTimeout(renderCenterReadout, 900);
}

/** Flies to the user's position; presses soon after each other go through three zooms. */
export function cycleCenter(): void {
  const position = gps.ownPosition?.getLatLng();
  if (!position) {
    currentMap()?.flyTo(overview);
    return;
  }
  currentMap()?.flyTo({ center: [position.lng, position.lat], zoom: cycleZooms[state.cycleStep] });
  state.cycleStep = (state.cycleStep + 1) % cycleZooms.length;
  clearTimeout(state.cycleReset);
  state.cycleReset = setTimeout(() => {
    state.cycleStep = 0;
  }, 4000);
}

export function centerMapHere(lat: number, lng: number): void {
  const map = currentMap();
  if (!map || !Number.isFinite(lng) || !(Math.abs(lat) <= 90)) return;
  map.setView({ lat, lng }, Math.max(map.getZoom(), pointZoom));
}

export async function dropMarkerAtGPS(): Promise<void> {
  closeGpsActionsMenu();
  const fix = await findPosition();
  if (!fix) return;
  const latlng = { lat: fix.coords.latitude, lng: fix.coords.longitude };
  centerMapHere(latlng.lat, latlng.lng); // first: the editor then moves the pin out from under itself
  openObjectEditor({ type: 'marker', latlng, color: '#f97316', name: 'My Location' });
  warnIfStalePosition(fix, translateText('Marker'));
}

/** The button is marked while the position is looked for. A failure is explained to the user. */
async function findPosition(): Promise<PositionFix | undefined> {
  const button = document.getElementById('btnDropMarker');
  button?.classList.add('active');
  try {
    return await getCurrentFix();
  } catch (error) {
    void showLocationProblem(classifyLocationError(error));
  } finally {
    button?.classList.remove('active');
  }
}
