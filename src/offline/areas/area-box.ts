/** The box on the map around what will be downloaded, with a handle at each corner and one in the middle to move it. */
import { Marker } from 'maplibre-gl';
import type { ArchiveBounds } from '../../archives/archive-record';
import type { LatLng } from '../../core/geo/lat-lng';
import { moduleState } from '../../core/module-state';
import { boundsRing, removeGlOverlay } from '../../map/drawing/drawing-layers';
import { floors } from '../../map/drawing/floors';
import { drawTopLayers } from '../../map/drawing/top-layers';
import { currentMap, type MapView } from '../../map/map-view';
import { clamp, gridEdge, keepInGrid, nearestTurn } from './grid-area';

const color = '#f97316';
const sourceId = 'gl-area-select';
const layerIds = [`${sourceId}-fill`, `${sourceId}-line`];

const corners = ['nw', 'ne', 'se', 'sw'] as const;
type Corner = (typeof corners)[number];

const state = moduleState(() => ({
  areaSelection: null as ArchiveBounds | null,
  areaHandles: null as Record<Corner | 'move', Marker> | null,
  onChange: () => {},
}));

/** Null when no selection is open. */
export const selectedArea = (): ArchiveBounds | null => state.areaSelection;

/** `onChange` follows every drag. */
export function openAreaBox(map: MapView, view: ArchiveBounds, onChange: () => void): void {
  state.areaSelection = keepInGrid(view);
  state.onChange = onChange;
  drawAreaSelection();
  state.areaHandles = {
    nw: addCorner(map, 'nw'),
    ne: addCorner(map, 'ne'),
    se: addCorner(map, 'se'),
    sw: addCorner(map, 'sw'),
    move: addMoveHandle(map),
  };
  placeHandles();
}

/** Also after a change of the basemap. */
export function drawAreaSelection(): void {
  const area = state.areaSelection;
  if (!area) return;
  const ring = boundsRing([cornerOf(area, 'sw'), cornerOf(area, 'ne')]);
  drawTopLayers(floors.frames, sourceId, { type: 'Polygon', coordinates: [ring] }, [
    { id: layerIds[0], type: 'fill', paint: { 'fill-color': color, 'fill-opacity': 0.14 } },
    { id: layerIds[1], type: 'line', paint: { 'line-color': color, 'line-width': 3 } },
  ]);
}

export function removeAreaBox(): void {
  removeGlOverlay(currentMap(), sourceId, layerIds);
  for (const handle of Object.values(state.areaHandles ?? {})) handle.remove();
  Object.assign(state, { areaSelection: null, areaHandles: null, onChange: () => {} });
}

/** With `keepsMoveHandle`, that one stays under the finger. */
function updateAreaSelection(area: ArchiveBounds, keepsMoveHandle = false): void {
  if (!state.areaSelection) return;
  state.areaSelection = area;
  drawAreaSelection();
  placeHandles(keepsMoveHandle);
  state.onChange();
}

// Handles

const cornerOf = ({ minLat, minLon, maxLat, maxLon }: ArchiveBounds, corner: Corner): LatLng => ({
  lat: corner[0] === 'n' ? maxLat : minLat,
  lng: corner[1] === 'e' ? maxLon : minLon,
});

const centreOf = ({ minLat, minLon, maxLat, maxLon }: ArchiveBounds): LatLng => ({
  lat: (minLat + maxLat) / 2,
  lng: (minLon + maxLon) / 2,
});

function placeHandles(keepsMoveHandle = false): void {
  const { areaSelection: area, areaHandles: handles } = state;
  if (!area || !handles) return;
  for (const corner of corners) handles[corner].setLngLat(cornerOf(area, corner));
  if (!keepsMoveHandle) handles.move.setLngLat(centreOf(area));
}

const markerLatLng = (handle: Marker): LatLng => {
  const { lat, lng } = handle.getLngLat();
  return { lat, lng };
};

function addHandle(map: MapView, name: Corner | 'move'): Marker {
  const element = document.createElement('div');
  element.className = `area-handle area-handle-marker area-handle-${name}`;
  // A press that moves nothing is no click on the map.
  element.addEventListener('click', (event) => event.stopPropagation());
  return new Marker({ element, draggable: true }).setLngLat([0, 0]).addTo(map as never);
}

function addCorner(map: MapView, corner: Corner): Marker {
  const handle = addHandle(map, corner);
  const opposite = corners[(corners.indexOf(corner) + 2) % 4];
  /** Holds during a drag, also when the corner is pulled across it. */
  let anchor: LatLng | null = null;
  handle.on('drag', () => {
    if (!state.areaSelection) return;
    anchor ??= cornerOf(state.areaSelection, opposite);
    const { lat, lng } = markerLatLng(handle);
    const pulled = { lat: clamp(lat, gridEdge), lng: clamp(nearestTurn(lng, anchor.lng), 180) };
    updateAreaSelection({
      minLat: Math.min(anchor.lat, pulled.lat),
      minLon: Math.min(anchor.lng, pulled.lng),
      maxLat: Math.max(anchor.lat, pulled.lat),
      maxLon: Math.max(anchor.lng, pulled.lng),
    });
  });
  handle.on('dragend', () => {
    anchor = null;
  });
  return handle;
}

function addMoveHandle(map: MapView): Marker {
  const handle = addHandle(map, 'move');
  handle.on('drag', () => {
    if (state.areaSelection) updateAreaSelection(centreAreaAt(state.areaSelection, markerLatLng(handle)), true);
  });
  handle.on('dragend', () => placeHandles());
  return handle;
}

/** The box keeps its size and stops at the edges of the grid. */
function centreAreaAt(area: ArchiveBounds, point: LatLng): ArchiveBounds {
  const centre = centreOf(area);
  const limit = (shift: number, min: number, max: number, edge: number) =>
    Math.max(-edge - min, Math.min(edge - max, shift));
  const lat = limit(point.lat - centre.lat, area.minLat, area.maxLat, gridEdge);
  const lng = limit(nearestTurn(point.lng, centre.lng) - centre.lng, area.minLon, area.maxLon, 180);
  return {
    minLat: area.minLat + lat,
    minLon: area.minLon + lng,
    maxLat: area.maxLat + lat,
    maxLon: area.maxLon + lng,
  };
}
