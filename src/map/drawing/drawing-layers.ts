/**
 * Lines, areas and points that features draw on the map for a while: measurements, routes, selections. Each drawing is
 * one GeoJSON source and a few layers named after it. A change of the basemap drops them; whoever draws draws again.
 */
import type { Feature, GeoJSON } from 'geojson';
import type {
  AddLayerObject,
  CircleLayerSpecification,
  FillLayerSpecification,
  GeoJSONSource,
  LineLayerSpecification,
  SymbolLayerSpecification,
} from 'maplibre-gl';
import { toLatLng } from '../../core/geo/geo-helpers';
import { moduleState } from '../../core/module-state';
import { type BoundsLike, toLatLngBounds } from '../lat-lng-bounds';
import type { MapView } from '../map-view';
import { ceilingOf, floors, rememberFloor, takeFloor } from './floors';

type AnyMap = MapView | null | undefined;
type Position = [lng: number, lat: number];
type DrawnLayer = CircleLayerSpecification | FillLayerSpecification | LineLayerSpecification | SymbolLayerSpecification;

/** A layer without its source, which is the drawing's. */
export type DrawingLayer = DrawnLayer extends infer Layer
  ? Layer extends DrawnLayer
    ? Omit<Layer, 'source'>
    : never
  : never;

/** A floor, or the layer to lie directly below. */
type Place = number | string;

const state = moduleState(() => ({
  /** The newest update of each source that the map refused. */
  refusedUpdates: new Map<string, () => void>(),
}));

// Drawings

/** `points` are pairs of longitude and latitude; fewer than two empty the drawing. */
export function drawGlLine(
  map: AnyMap,
  id: string,
  points: readonly Position[],
  color: string,
  options: { width?: number; opacity?: number; dash?: number[]; before?: string; floor?: number } = {},
): void {
  if (points.length < 2) {
    clearGlSource(map, id);
    return;
  }
  const { width = 3, opacity = 0.9, dash, before, floor } = options;
  const line = makeFeature({ type: 'LineString', coordinates: [...points] }, { color });
  const paint = { 'line-color': color, 'line-width': width, 'line-opacity': opacity };
  const layer: DrawingLayer = {
    id: `${id}-line`,
    type: 'line',
    paint: dash ? { ...paint, 'line-dasharray': dash } : paint,
  };
  upsertGlOverlay(map, id, collectFeatures([line]), [layer], before ?? floor);
}

/** `ring` is closed: fewer than four points empty the drawing. */
export function drawGlPolygon(
  map: AnyMap,
  id: string,
  ring: readonly Position[],
  color: string,
  options: { fillOpacity?: number; weight?: number; dash?: number[]; before?: string; floor?: number } = {},
): void {
  if (ring.length < 4) {
    clearGlSource(map, id);
    return;
  }
  const { fillOpacity = 0.1, weight = 2, dash = [6, 4], before, floor } = options;
  const features = [
    makeFeature({ type: 'Polygon', coordinates: [[...ring]] }, { kind: 'fill', color }),
    makeFeature({ type: 'LineString', coordinates: [...ring] }, { kind: 'line', color }),
  ];
  const layers: DrawingLayer[] = [
    {
      id: `${id}-fill`,
      type: 'fill',
      filter: ['==', ['get', 'kind'], 'fill'],
      paint: { 'fill-color': color, 'fill-opacity': fillOpacity },
    },
    {
      id: `${id}-line`,
      type: 'line',
      filter: ['==', ['get', 'kind'], 'line'],
      paint: { 'line-color': color, 'line-width': weight, 'line-dasharray': dash },
    },
  ];
  upsertGlOverlay(map, id, collectFeatures(features), layers, before ?? floor);
}

/** Here the latitude comes first, or the points are records. */
export function drawGlPoints(
  map: AnyMap,
  id: string,
  points: readonly unknown[],
  color: string,
  options: {
    radius?: number;
    fillColor?: string;
    strokeColor?: string;
    strokeWidth?: number;
    before?: string;
    floor?: number;
  } = {},
): void {
  if (points.length === 0) {
    clearGlSource(map, id);
    return;
  }
  const { radius = 5, fillColor = color, strokeColor = '#fff', strokeWidth = 2, before, floor } = options;
  const features = toLngLatList(points).map((coordinates) => makeFeature({ type: 'Point', coordinates }, { color }));
  const layer: DrawingLayer = {
    id: `${id}-pts`,
    type: 'circle',
    paint: {
      'circle-radius': radius,
      'circle-color': fillColor,
      'circle-stroke-color': strokeColor,
      'circle-stroke-width': strokeWidth,
    },
  };
  upsertGlOverlay(map, id, collectFeatures(features), [layer], before ?? floor);
}

const makeFeature = (geometry: Feature['geometry'], properties: Feature['properties']): Feature => ({
  type: 'Feature',
  geometry,
  properties,
});

const collectFeatures = (features: Feature[]): GeoJSON => ({ type: 'FeatureCollection', features });

// Sources and layers

/** Puts the data and the missing layers on the map, and paints the present ones anew. */
export function upsertGlOverlay(
  map: AnyMap,
  sourceId: string,
  data: GeoJSON,
  layers: readonly DrawingLayer[],
  place: Place = floors.ground,
): void {
  if (!map) return;
  runWithIdleRetry(map, sourceId, () => {
    try {
      const source = map.getSource<GeoJSONSource>(sourceId);
      if (source) source.setData(data);
      else map.addSource(sourceId, { type: 'geojson', data });
      for (const layer of layers) upsertLayer(map, sourceId, layer, place);
    } catch (error) {
      console.warn('[gl] upsert', sourceId, error);
      throw error;
    }
  });
}

function upsertLayer(map: MapView, source: string, layer: DrawingLayer, place: Place): void {
  if (!map.getLayer(layer.id)) addStyleLayer(map, { ...layer, source } as AddLayerObject, place);
  for (const [name, value] of Object.entries(layer.paint ?? {})) {
    try {
      map.setPaintProperty(layer.id, name as 'line-color', value);
    } catch {
      // The other properties still count.
    }
  }
}

/** Empties a drawing and keeps its layers. */
export function clearGlSource(map: AnyMap, sourceId: string): void {
  state.refusedUpdates.delete(sourceId);
  map?.getSource<GeoJSONSource>(sourceId)?.setData({ type: 'FeatureCollection', features: [] });
}

export function removeGlOverlay(map: AnyMap, sourceId: string, layerIds: readonly string[]): void {
  state.refusedUpdates.delete(sourceId);
  if (!map) return;
  for (const id of layerIds) runIgnoringFailure(() => map.getLayer(id) && map.removeLayer(id));
  runIgnoringFailure(() => map.getSource(sourceId) && map.removeSource(sourceId));
}

/**
 * Puts the present ones on top of a floor, the last one highest. When they are there already, nothing is moved: after
 * every move the map places all its labels again.
 */
export function placeLayers(map: MapView, layerIds: readonly string[], floor: number): void {
  for (const id of layerIds) rememberFloor(id, floor);
  const order = map.getLayersOrder();
  const present = layerIds.filter((id) => order.includes(id));
  const above = ceilingOf(map, floor);
  const end = above ? order.indexOf(above) : order.length;
  if (order.slice(end - present.length, end).join() === present.join()) return;
  for (const id of present) runIgnoringFailure(() => map.moveLayer(id, above));
}

function runIgnoringFailure(run: () => unknown): void {
  try {
    run();
  } catch {
    // A style that is being loaded refuses changes, and drops these layers itself.
  }
}

/** Adds a layer of the renderer. `map.addLayer` also takes the layer objects of the catalogue. */
export function addStyleLayer(map: AnyMap, layer: AddLayerObject | null | undefined, place?: Place): void {
  if (!map || !layer) return;
  const above = typeof place === 'number' ? takeFloor(map, layer.id, place) : place;
  const before = above && map.getLayer(above) ? above : undefined;
  if (map._nativeAddLayer) map._nativeAddLayer(layer, before);
  else map.addLayer(layer, before);
}

/** Repeats an update that the map refuses at its next idle, unless a newer one or the end of the drawing came first. */
export function runWithIdleRetry(map: MapView, sourceId: string, update: () => void): void {
  state.refusedUpdates.delete(sourceId);
  try {
    update();
  } catch (error) {
    console.warn('[gl] ephemeral sync failed, retrying on idle', error);
    state.refusedUpdates.set(sourceId, update);
    map.once('idle', () => {
      if (state.refusedUpdates.get(sourceId) === update) runWithIdleRetry(map, sourceId, update);
    });
  }
}

// Points

/** Pairs of latitude and longitude, or records, as the renderer's pairs of longitude and latitude. */
export const toLngLatList = (points: readonly unknown[]): Position[] =>
  points.map((point) => {
    const { lat, lng } = toLatLng(point);
    return Number.isFinite(lat) && Number.isFinite(lng) ? [lng, lat] : [0, 0];
  });

/** The corners of the box around the points, from the south-west clockwise and back to it. */
export function boundsRing(points: BoundsLike): Position[] {
  const bounds = toLatLngBounds(points);
  const [south, west, north, east] = [bounds.getSouth(), bounds.getWest(), bounds.getNorth(), bounds.getEast()];
  return [
    [west, south],
    [west, north],
    [east, north],
    [east, south],
    [west, south],
  ];
}
