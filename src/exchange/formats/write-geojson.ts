/** Map items as GeoJSON, with the look that simplestyle describes. */
import type { Feature, Geometry } from 'geojson';
import { rangeRingRadii } from '../../objects/ring-geometry';
import type { MapObject } from '../../objects/store/map-object';
import { isAssignmentKind } from '../../objects/store/object-kinds';
import { opPeriods } from '../../objects/store/object-store';
import { hasPhoto } from '../../objects/store/photo';
import {
  closeRing,
  fileShapeOf,
  folderName,
  isoTimeOrNull,
  itemVertices,
  objectPoint,
  rangeRings,
  sectorRingLngLat,
  toPosition,
} from './item-shapes';

const pinIconSymbols = new Map<unknown, string>([
  ['pin', 'marker'],
  ['flag', 'flag'],
  ['star', 'star'],
  ['triangle', 'triangle'],
  ['square', 'square'],
  ['circle', 'circle'],
  ['cross', 'cross'],
  ['home', 'lodging'],
  ['vehicle', 'car'],
  ['water', 'drinking-water'],
  ['danger', 'danger'],
]);

type Drawing = { geometry: Geometry; properties?: Record<string, unknown> };

const polygon = (...coordinates: [ReturnType<typeof closeRing>]): Geometry => ({ type: 'Polygon', coordinates });

function drawItem(item: MapObject): Drawing | null {
  const { color, pinIcon, b1, b2, outer } = item;
  const fill = { fill: color, 'fill-opacity': item.fillOpacity ?? 0.2 };
  switch (fileShapeOf(item)) {
    case 'point': {
      const point = objectPoint(item);
      const symbol = pinIconSymbols.get(pinIcon) ?? 'marker';
      const properties = { 'marker-color': color, 'marker-symbol': symbol, 'marker-size': 'medium' };
      return point ? { properties, geometry: { type: 'Point', coordinates: toPosition(point) } } : null;
    }
    case 'line':
      return { geometry: { type: 'LineString', coordinates: itemVertices(item).map(toPosition) } };
    case 'area':
      return { properties: fill, geometry: polygon(closeRing(itemVertices(item).map(toPosition))) };
    case 'sector': {
      const ring = sectorRingLngLat(item);
      return ring ? { properties: { b1, b2, outer, inner: item.inner ?? 0, ...fill }, geometry: polygon(ring) } : null;
    }
    case 'range': {
      const rings = rangeRings(item);
      if (!rings?.length) return null;
      const geometry: Geometry =
        rings.length === 1 ? polygon(rings[0]) : { type: 'MultiPolygon', coordinates: rings.map((ring) => [ring]) };
      return { properties: { customRadii: rangeRingRadii(item) }, geometry };
    }
    default:
      return null;
  }
}

/** Null for an item that has no GeoJSON form. */
export function objectToGeoJsonFeature(item: MapObject): Feature | null {
  const drawing = drawItem(item);
  if (!drawing) return null;
  const { name, desc, color, type, sar, clue, visible, pinIcon, iconSize, thickness, startedAt, endedAt } = item;
  const properties = {
    name,
    desc,
    color,
    type,
    sar,
    clue,
    folder: folderName(item) || null,
    startedAt: isoTimeOrNull(startedAt),
    endedAt: isoTimeOrNull(endedAt),
    stroke: color,
    'stroke-width': thickness || 2,
    'stroke-opacity': 1,
    ...drawing.properties,
    // No other program knows these: the app's own backups would lose them.
    visible: visible === false ? false : null,
    pinIcon,
    iconSize,
    photo: hasPhoto(item) ? item.photo : null,
    id: isAssignmentKind(type) ? item.id : null, // clues name it
  };
  const known = Object.entries(properties).filter(([, value]) => value != null);
  return { type: 'Feature', properties: Object.fromEntries(known), geometry: drawing.geometry };
}

/** With the search periods, which the assignments name by their ids. */
export function buildGeoJson(items: readonly MapObject[]): string {
  const features = items.flatMap((item) => objectToGeoJsonFeature(item) ?? []);
  const periods = opPeriods();
  const collection = { type: 'FeatureCollection', features, ...(periods.length > 0 && { opperiods: periods }) };
  return JSON.stringify(collection, null, 2);
}
