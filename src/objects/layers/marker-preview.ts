/** The pin that shows where a marker will be while it is made or moved. */
import type { LatLng } from '../../core/geo/lat-lng';
import { moduleState } from '../../core/module-state';
import { clearGlSource, type DrawingLayer } from '../../map/drawing/drawing-layers';
import { floors } from '../../map/drawing/floors';
import { drawTopLayers } from '../../map/drawing/top-layers';
import { currentMap } from '../../map/map-view';
import { pinIconLayout } from './pin-layout';
import { isPointSymbol, pinIconOf, pinImageId } from './pin-names';

export type MarkerPreview = {
  latlng: LatLng;
  type: string;
  color: string;
  pinIcon: string | null;
  iconSize: number;
};

const sourceId = 'marker-preview';
const state = moduleState(() => ({ preview: null as MarkerPreview | null }));

export function showMarkerPreview(preview: MarkerPreview): void {
  state.preview = preview;
  drawPreview(preview);
}

/** Nothing without a preview on the map. */
export function updateMarkerPreview(changes: Partial<MarkerPreview>): void {
  if (state.preview) showMarkerPreview({ ...state.preview, ...changes });
}

export function clearMarkerPreview(): void {
  state.preview = null;
  clearGlSource(currentMap(), sourceId);
}

const layers: DrawingLayer[] = [
  {
    id: 'marker-preview-tip',
    type: 'circle',
    filter: ['!=', ['get', 'pt'], 1],
    paint: {
      'circle-radius': 3,
      'circle-color': '#fff',
      'circle-stroke-color': '#111827',
      'circle-stroke-width': 1.5,
    },
  },
  {
    id: 'marker-preview-pins',
    type: 'symbol',
    layout: pinIconLayout(['case', ['==', ['get', 'pt'], 1], 'center', 'bottom']),
    paint: { 'icon-opacity': 0.85 },
  },
];

function drawPreview({ latlng, type, color, pinIcon, iconSize }: MarkerPreview): void {
  if (!Number.isFinite(latlng.lng) || !(Math.abs(latlng.lat) <= 90)) return;
  const properties = {
    color,
    isClue: type === 'clue' ? 1 : 0,
    pinImg: pinImageId(type, pinIcon, color),
    pt: isPointSymbol(pinIconOf(type, pinIcon)) ? 1 : 0,
    iconScale: iconSize || 1,
  };
  const geometry = { type: 'Point' as const, coordinates: [latlng.lng, latlng.lat] };
  drawTopLayers(floors.markers, sourceId, { type: 'Feature', geometry, properties }, layers);
}
