/** Who answers a click on the map: a drag that just ended, the tool in use, or what lies under the pointer. */
import type { GeoJSONFeature, MapMouseEvent } from 'maplibre-gl';
import { recordError } from '../../core/error-log';
import type { LatLng } from '../../core/geo/lat-lng';
import { wrapLongitude } from '../../core/geo/utm';
import { moduleState } from '../../core/module-state';
import { settings } from '../../core/settings/settings';
import * as features from '../map-hooks';
import type { MapView } from '../map-view';

type ClickEvent = Pick<MapMouseEvent, 'lngLat' | 'point'>;
type ClickableMap = Pick<MapView, 'getLayer' | 'getLayersOrder' | 'queryRenderedFeatures'>;

const itemLayers = [
  'markers3d-pins',
  'markers3d-pts',
  'markers3d-labels',
  'lines3d',
  'polys3d-fill',
  'polys3d-outline',
];
const overlayLayer = /^gl-ov-.*-(fill|line|pt)$/;
const suppressionTime = 500; // milliseconds

const state = moduleState(() => ({ suppressedUntil: 0 }));

/** Beyond the date line the renderer counts on, to 181 degrees and more. */
export const wrapPoint = ({ lat, lng }: LatLng): LatLng => ({ lat, lng: wrapLongitude(lng) });

/** A drag that moved a point ends in a click, which must not count. */
export function suppressNextMapClick(): void {
  state.suppressedUntil = Date.now() + suppressionTime;
}

export function handleMapClick(map: ClickableMap, event: ClickEvent): void {
  if (features.clickBesideEditor() || features.isMovingMarker()) return;
  const isSuppressed = Date.now() < state.suppressedUntil;
  state.suppressedUntil = 0;
  if (isSuppressed) return;

  const point = wrapPoint(event.lngLat);
  if (features.activeTool()) {
    features.handleToolMapClick({ latlng: point });
    return;
  }
  try {
    features.clickListeners.tell(point);
    showWhatIsThere(map, event, point);
  } catch (error) {
    recordError(error, 'map-click');
  }
}

function showWhatIsThere(map: ClickableMap, event: ClickEvent, point: LatLng): void {
  if (features.openClickedItems(findItemIds(map, event.point))) return;
  const [feature] = queryLayers(
    map,
    event.point,
    map.getLayersOrder().filter((id) => overlayLayer.test(id)),
  );
  if (feature) features.showOverlayFeaturePopup(point, feature);
  else if (settings.tapMeasureGps) features.showTapMeasure(point);
}

/** The items near the point, each once. A finger is less exact than a mouse. */
function findItemIds(map: ClickableMap, place: { x: number; y: number }): string[] {
  const { x, y } = place;
  const reach = matchMedia('(pointer: coarse)').matches ? 10 : 5; // pixels
  const area: Area = [
    [x - reach, y - reach],
    [x + reach, y + reach],
  ];
  const found = queryLayers(
    map,
    area,
    itemLayers.filter((id) => map.getLayer(id)),
  );
  const ids = new Set(found.map((feature) => String(feature.properties.id)));
  return ids.size > 0 ? [...ids] : features.findMarkersAt(place, reach);
}

type Area = [[number, number], [number, number]];

/** Without a list of layers the renderer would search them all, and a missing one ends its search. */
function queryLayers(map: ClickableMap, place: Area | MapMouseEvent['point'], layers: string[]): GeoJSONFeature[] {
  return layers.length > 0 ? map.queryRenderedFeatures(place, { layers }) : [];
}

/** The renderer doesn't zoom when the double click has ended a drawing or a measurement, or opened the new item. */
export function handleMapDoubleClick(event: Pick<MapMouseEvent, 'preventDefault'>): void {
  if (features.activeTool() ? features.finishTool() : features.clickBesideEditor()) event.preventDefault();
}
