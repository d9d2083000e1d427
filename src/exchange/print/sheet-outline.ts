/** The outline on the map of what will be on paper. */
import { removeGlOverlay } from '../../map/drawing/drawing-layers';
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
  drawTopLine(id, corners, { 'line-color': color, 'line-width': 3 }, { 'fill-color': color, 'fill-opacity': 0.12 });
}

export const removeSheetOutline = (): void => removeGlOverlay(currentMap(), id, [`${id}-fill`, `${id}-line`]);
