/** Connects the map's pointer, camera and keys to what answers them. */
import type { LngLat, MapMouseEvent } from 'maplibre-gl';
import { formatCoordinate } from '../../core/geo/coordinate-format';
import type { LatLng } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { settings } from '../../core/settings/settings';
import { saveSettings } from '../../core/settings/settings-storage';
import { runInTurn } from '../../ui/page-actions';
import { hideContextMenu, isDesktopLayout } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import { usersCamera, whenViewMoves } from '../camera/borrowed-view';
import { isFollowMove } from '../camera/follow-moves';
import * as features from '../map-hooks';
import { currentMap, type MapView } from '../map-view';
import { createThrottle } from '../readouts/throttle';
import { isImmersive, isMapUiBlocked, toggleImmersive } from './immersive';
import { createLongPressDetector, type LongPressDetector, type PressPoint } from './long-press';
import { handleMapClick, handleMapDoubleClick, wrapPoint } from './map-click';

// In milliseconds
const saveDelay = 1500;
/** A camera that follows something may never rest. */
const followSaveDelay = 15_000;
const sketchTools = ['line', 'polygon', 'highlight', 'buffer', 'assignment-line', 'assignment-area'];

const state = moduleState(() => ({
  shiftSketching: false,
  viewSave: undefined as ReturnType<typeof setTimeout> | undefined,
  savedView: '',
  hasMoved: false,
}));

/** Since the start, by the user or for them: what they haven't asked for leaves the map there. */
export const hasMapMoved = (): boolean => state.hasMoved;

export function installMapInput(map: MapView): void {
  const longPress = installMapLongPress(map);
  const click = (lngLat: LngLat) => runInTurn(() => handleMapClick(map, { lngLat, point: map.project(lngLat) })); // the map may have moved since
  map.on('click', ({ lngLat }) => longPress.hasFired || click(lngLat));
  // Without a pointer: the arrow keys bring a place under the crosshair, and Enter is the click on it.
  map.getCanvas().addEventListener('keydown', ({ key, repeat }) => {
    if (key === 'Enter' && !repeat) click(map.getCenter());
  });
  map.on('dblclick', (event) => {
    if (!runInTurn(() => handleMapDoubleClick(event))) event.preventDefault(); // a tool may end with it
  });
  map.on('contextmenu', (event) => handleMapContextMenu(event, longPress));
  map.on('mousedown', () => {
    hideContextMenu();
    features.closeObjectMenu();
  });
  map.on('rotate', features.onMapRotated);
  watchCamera(map);
  watchShiftSketching(map);
}

/** The point of the map under a point of the viewport; null where there is no ground, as beside the globe. */
export function clientPointToLatLng(x: number, y: number): LatLng | null {
  const map = currentMap();
  if (!map) return null;
  const { left, top } = map.getCanvas().getBoundingClientRect();
  const { lat, lng } = map.unproject([x - left, y - top]);
  return Number.isFinite(lat) && Number.isFinite(lng) ? wrapPoint({ lat, lng }) : null;
}

export function installMapLongPress(map: MapView): LongPressDetector {
  const detector = createLongPressDetector({
    onLongPress: answerLongPress,
    blocked: (event) => isMapUiBlocked() || (event?.pointerType === 'mouse' && isDesktopLayout() && !isImmersive()),
  });
  detector.attach(map.getCanvas());
  // Only the user's own movement: following a position and waking the map also move it, during any press.
  const cancelForGesture = ({ originalEvent }: { originalEvent?: Event }) => originalEvent && detector.cancel();
  map.on('movestart', cancelForGesture);
  map.on('zoomstart', cancelForGesture);
  return detector;
}

function answerLongPress({ x, y }: PressPoint): void {
  const point = isImmersive() ? null : clientPointToLatLng(x, y);
  if (point) {
    features.longPressListeners.tell(point);
    if (features.offerPluginMenu(point)) return;
  }
  toggleMapUi();
}

export function toggleMapUi(): void {
  if (!toggleImmersive()) return;
  const advice = translateText('Map UI hidden — long-press again to bring it back');
  showToast(advice, { type: 'warn', duration: 2600 });
}

function handleMapContextMenu({ originalEvent, lngLat }: MapMouseEvent, longPress: LongPressDetector): void {
  originalEvent.preventDefault();
  if (longPress.handleContextMenu(originalEvent)) return;
  if (!isDesktopLayout()) {
    if (!isMapUiBlocked()) toggleMapUi();
  } else if (!features.activeTool()) {
    const point = wrapPoint(lngLat);
    const { clientX: x, clientY: y } = originalEvent;
    features.openDesktopContextMenu({ ...point, x, y, text: formatCoordinate(point) });
  }
}

function watchCamera(map: MapView): void {
  const follow = createThrottle(() => {
    features.samplePanVelocity();
    features.schedulePrefetch();
    features.renderCenterReadout();
  });
  whenViewMoves(map, () => Object.assign(state, { hasMoved: true }));
  map.on('move', follow.request); // for every change of the camera, zooming included
  map.on('moveend', (event) => {
    if (isFollowMove(event)) {
      state.viewSave ??= setTimeout(saveView, followSaveDelay);
      return;
    }
    follow.runNow();
    clearTimeout(state.viewSave);
    state.viewSave = setTimeout(saveView, saveDelay);
  });
  map.on('remove', follow.cancel);
  state.savedView = viewOf(map);
}

function viewOf(map: MapView): string {
  const { center, zoom } = usersCamera(map);
  return [center.lat.toFixed(6), center.lng.toFixed(6), zoom.toFixed(3)].join();
}

/** Waking the map and measuring it count as moves; a view that nobody has chosen isn't saved. */
function saveView(): void {
  state.viewSave = undefined;
  const map = currentMap();
  if (!map || viewOf(map) === state.savedView) return;
  state.savedView = viewOf(map);
  const { center, zoom } = usersCamera(map);
  settings.mapCenter = wrapPoint(center);
  settings.mapZoom = zoom;
  void saveSettings();
}

/** With Shift held, the pointer draws without clicks. */
function watchShiftSketching(map: MapView): void {
  const ending = new AbortController();
  const { signal } = ending;
  const stop = () => {
    state.shiftSketching = false;
  };
  document.addEventListener(
    'keydown',
    (event) => {
      if (event.shiftKey && features.activeTool()) state.shiftSketching = true;
    },
    { signal },
  );
  document.addEventListener('keyup', (event) => event.shiftKey || stop(), { signal });
  // A page that loses the focus never hears of the release.
  window.addEventListener('blur', stop, { signal });
  map.on('remove', () => ending.abort());

  map.on('mousemove', ({ lngLat, originalEvent }) => {
    const point = wrapPoint(lngLat);
    features.updateDrawingReadout(point);
    if (!originalEvent.shiftKey) stop();
    if (state.shiftSketching && sketchTools.includes(features.activeTool() ?? '')) features.sketchTo(point);
  });
}
