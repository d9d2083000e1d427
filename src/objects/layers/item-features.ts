/** What the map draws of an item: points, lines and areas with the properties that their layers read. */
import type { Feature, Geometry, Position } from 'geojson';
import type { LatLng } from '../../core/geo/lat-lng';
import { buildSectorRing, makeCircleRing, rangeRingRadii } from '../ring-geometry';
import type { MapObject } from '../store/map-object';
import { kindOf } from '../store/object-kinds';
import { isPointSymbol, itemPhotoPin, pinIconOf, pinImageId } from './pin-names';

export const itemSources = ['markers3d', 'lines3d', 'polys3d'] as const;
export type ItemSource = (typeof itemSources)[number];
export type ItemFeature = Feature<Geometry, Record<string, string | number>> & { id: string };
export type ItemDrawing = { source: ItemSource; features: ItemFeature[] };

/** All that the drawing of an item depends on. */
export type DrawnItem = Pick<
  MapObject,
  | 'id'
  | 'type'
  | 'name'
  | 'color'
  | 'visible'
  | 'hidden'
  | '_moving'
  | 'createdAt'
  | 'latlng'
  | 'latlngs'
  | 'pinIcon'
  | 'iconSize'
  | 'photo'
  | 'fillOpacity'
  | 'rings'
  | 'spacing'
  | 'customRadii'
  | 'radius'
  | 'b1'
  | 'b2'
  | 'outer'
  | 'inner'
>;

const photoPinScale = 1.35;
/** Items come from strangers too: what is drawn of one stays within reason. */
const largestIcon = 10;

const isOnEarth = (point: LatLng | null | undefined): point is LatLng =>
  Number.isFinite(point?.lng) && Math.abs(point?.lat ?? Number.NaN) <= 90;

const clamp = (value: number, least: number, most: number): number => Math.min(most, Math.max(least, value));

/** Older lines and areas lie below newer ones. */
const age = ({ createdAt }: DrawnItem): number => clamp(createdAt || 0, 0, Number.MAX_SAFE_INTEGER);

export const drawnColor = ({ type, color }: DrawnItem): string => color || kindOf(type).color;

/** Null for what isn't on the map: hidden items, those being moved, and those without a shape. */
export function drawItem(item: DrawnItem): ItemDrawing | null {
  if (item.hidden || item._moving || item.visible === false) return null;
  const { shape } = kindOf(item.type);
  if (shape === 'point') return drawPoint(item);
  if (shape === 'line') return drawLine(item);
  const rings = areaRings(item).filter((ring) => ring.length >= 4);
  return rings.length > 0 ? drawAreas(item, rings) : null;
}

// Properties are texts and numbers of moderate size: a tile can't hold others, and would lose all its items.
const makeFeature = (
  item: DrawnItem,
  part: number,
  geometry: Geometry,
  properties: ItemFeature['properties'],
): ItemFeature => ({
  type: 'Feature',
  id: `${part}/${item.id}`,
  geometry,
  properties: { id: String(item.id), name: item.name || '', ...properties },
});

function drawPoint(item: DrawnItem): ItemDrawing | null {
  const { latlng, type, pinIcon } = item;
  if (!isOnEarth(latlng)) return null;
  const color = drawnColor(item);
  const photoPin = itemPhotoPin(item, color);
  const size = clamp(item.iconSize || 1, 0, largestIcon);
  const feature = makeFeature(
    item,
    0,
    { type: 'Point', coordinates: [latlng.lng, latlng.lat] },
    {
      color,
      isClue: type === 'clue' ? 1 : 0,
      pinImg: photoPin ?? pinImageId(type, pinIcon, color),
      pt: !photoPin && isPointSymbol(pinIconOf(type, pinIcon)) ? 1 : 0,
      iconScale: photoPin ? size * photoPinScale : size,
    },
  );
  return { source: 'markers3d', features: [feature] };
}

function drawLine(item: DrawnItem): ItemDrawing | null {
  const coordinates = toPositions(item.latlngs);
  if (coordinates.length < 2) return null;
  const feature = makeFeature(
    item,
    0,
    { type: 'LineString', coordinates },
    { color: drawnColor(item), dashed: kindOf(item.type).isDashed ? 1 : 0, order: age(item) },
  );
  return { source: 'lines3d', features: [feature] };
}

function drawAreas(item: DrawnItem, rings: Position[][]): ItemDrawing {
  const { shape, fillOpacity } = kindOf(item.type);
  const isRange = shape === 'rings';
  const properties = {
    color: drawnColor(item),
    fillOpacity: isRange ? fillOpacity : clamp(item.fillOpacity ?? fillOpacity, 0, 1),
    order: age(item),
    ...(isRange && { rangeRing: 1 }),
  };
  const features = rings.map((ring, part) =>
    makeFeature(item, part, { type: 'Polygon', coordinates: [ring] }, properties),
  );
  return { source: 'polys3d', features };
}

/** The closed outlines of an item; none for a kind that isn't an area. */
export function areaRings(item: DrawnItem): Position[][] {
  const { latlng } = item;
  const { shape } = kindOf(item.type);
  if (shape === 'area') return [closeRing(toPositions(item.latlngs))];
  if (!isOnEarth(latlng)) return [];
  if (shape === 'circle') return drawCircles(latlng, [item.radius ?? 0]);
  if (shape === 'rings') return drawCircles(latlng, rangeRingRadii(item));
  if (shape !== 'sector') return [];
  const ring = buildSectorRing(latlng, item.b1 ?? 0, item.b2 ?? 0, item.outer ?? 0, item.inner ?? 0);
  return [closeRing(ring.map(({ lat, lng }) => keepOnMap([lng, lat], latlng)))];
}

const drawCircles = (centre: LatLng, radii: readonly number[]): Position[][] =>
  radii
    .filter((radius) => radius > 0 && Number.isFinite(radius))
    .map((radius) => makeCircleRing(centre.lat, centre.lng, radius).map((position) => keepOnMap(position, centre)));

/** Near a pole a circle would reach beyond it and around the world. */
const keepOnMap = ([lng, lat]: Position, centre: LatLng): Position => [
  clamp(lng, centre.lng - 180, centre.lng + 180),
  clamp(lat, -90, 90),
];

/** Longitudes go on beyond 180 where a shape crosses the date line, or it would be drawn around the world. */
function toPositions(points: readonly LatLng[] | null | undefined): Position[] {
  const positions: Position[] = [];
  let last: number | undefined;
  for (const point of points ?? []) {
    if (!isOnEarth(point)) continue;
    const lng = last === undefined ? point.lng : point.lng - 360 * Math.round((point.lng - last) / 360);
    positions.push([lng, point.lat]);
    last = lng;
  }
  return positions;
}

const closeRing = (ring: Position[]): Position[] => (ring.length > 0 ? [...ring, ring[0]] : ring);
