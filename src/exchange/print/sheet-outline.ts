/** The outline on the map of what will be on paper, and the view in which all of it is seen. */

import { moduleState } from '../../core/module-state';
import { coveredEdges } from '../../map/camera/free-view';
import { removeGlOverlay } from '../../map/drawing/drawing-layers';
import { floors } from '../../map/drawing/floors';
import { drawTopLine } from '../../map/drawing/top-layers';
import { currentMap } from '../../map/map-view';
import { type SheetGeometry, sheetBounds } from './sheet-geometry';

const id = 'print-cover';
const color = '#f97316';

export function drawSheetOutline(geometry: SheetGeometry): void {
  const { south, north, west, east } = sheetBounds(geometry);
  const corners = [
    { lat: south, lng: west },
    { lat: north, lng: west },
    { lat: north, lng: east },
    { lat: south, lng: east },
  ];
  drawTopLine(
    floors.frames + 1,
    id,
    corners,
    { 'line-color': color, 'line-width': 3 },
    { 'fill-color': color, 'fill-opacity': 0.12 },
  );
}

export const removeSheetOutline = (): void => removeGlOverlay(currentMap(), id, [`${id}-fill`, `${id}-line`]);

const room = 12; // pixels between the outline and the edges of the free view

const state = moduleState(() => ({ zoomedOut: null as { from: number; to: number } | null }));

/** Zooms out when the outline reaches beyond the part of the map that no panel covers. */
export function showWholeSheet({ mapW_px, mapH_px, zoom: sheetZoom }: SheetGeometry): void {
  const map = currentMap();
  if (!map) return;
  const { top, bottom, left, right } = coveredEdges();
  const { x: width, y: height } = map.getSize();
  const zoom = map.getZoom();
  const scale = 2 ** (zoom + 1 - sheetZoom); // the map's tiles are twice as wide as the sheet's
  const free = Math.min(
    (width - 2 * (Math.max(left, right) + room)) / (mapW_px * scale),
    (height - 2 * (Math.max(top, bottom) + room)) / (mapH_px * scale),
  );
  if (free >= 1 || free <= 0) return;
  const to = Math.max(map.getMinZoom(), zoom + Math.log2(free));
  state.zoomedOut = { from: state.zoomedOut?.from ?? zoom, to };
  map.easeTo({ zoom: to });
}

/** The user's own zoom, unless they have changed it since. */
export function returnToOwnZoom(): void {
  const map = currentMap();
  const { from, to } = state.zoomedOut ?? {};
  state.zoomedOut = null;
  if (!map || from === undefined || to === undefined) return;
  map.stop(); // it may still be on its way
  if (Math.abs(map.getZoom() - to) < 0.01) map.jumpTo({ zoom: from });
}
