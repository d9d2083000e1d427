/** Reads GeoJSON features. Those that this app has written come back as the items that they were. */
import type { Position } from 'geojson';
import type { LatLng } from '../../core/geo/lat-lng';
import { isRecord } from '../../core/is-record';
import { areaColor, defaultObjectColor, highlightColor } from '../../objects/store/item-colors';
import type { NewMapObject } from '../../objects/store/map-object';
import { isAssignmentKind, kindOf } from '../../objects/store/object-kinds';
import { asList, readColor, readItem, readPeriods } from '../checked-records';
import { parseTimeMs } from './item-shapes';
import { keepPlaces, type ReadItem, type Reading, toPlace } from './read-items';
import { findRangeCentre, findSectorCentre } from './shape-centres';

type Properties = Record<string, unknown>;
/**
 * What a geometry alone yields. The colour and name are fallbacks, which readFeature uses where
 * the properties give none.
 */
type Shape = Partial<NewMapObject> & Pick<NewMapObject, 'type'> & { color: string; name: string };

/**
 * GeoJSON puts the longitude first: [8.5, 47.4] becomes lat 47.4, lng 8.5, and a height after them
 * is ignored. Undefined for anything else or off the earth, which keepPlaces then counts as lost.
 */
function toPoint(position: unknown): LatLng | undefined {
  const [lng, lat] = asList(position);
  return typeof lng === 'number' && typeof lat === 'number' ? toPlace(lat, lng) : undefined;
}

/** The kind that the feature names, if the app draws it with such a geometry: others would not be on the map. */
const kindFor = (properties: Properties, shape: string, usual: string): string =>
  kindOf(String(properties.type)).shape === shape ? String(properties.type) : usual;

/** Range rings and sectors are written as outlines: their centre follows from them. */
function readRings(properties: Properties, rings: Position[]): Shape | undefined {
  const type = String(properties.type);
  // Undefined means that the caller has to treat the rings as a plain area. That holds for other
  // types, for a range without radii and for outlines in which no centre is found.
  const latlng =
    type === 'range' && asList(properties.customRadii).length > 0
      ? findRangeCentre(rings[0])
      : type === 'sector'
        ? findSectorCentre(rings[0], properties)
        : undefined;
  // The outline itself is dropped here. The radii, or the bearings and distances, are taken from
  // the properties in readFeature.
  return latlng && { type, latlng, color: areaColor, name: type === 'range' ? 'Range' : 'Sector' };
}

/**
 * Gives the kind and the places of an item, or undefined when nothing can be drawn. Losses are
 * noted in the reading that is passed in, so a shape may come back while isPartial is set.
 */
function readShape(reading: Reading, geometry: Properties, properties: Properties): Shape | undefined {
  const coordinates = asList(geometry.coordinates);
  switch (geometry.type) {
    case 'Point': {
      // The empty list stands in for undefined, which could not be destructured. A bad position
      // leaves latlng undefined and the reading partial.
      const [latlng] = keepPlaces(reading, [toPoint(coordinates)], 1) ?? [];
      const type = kindFor(properties, 'point', 'marker');
      return latlng && { type, latlng, color: defaultObjectColor, name: 'Marker' };
    }
    case 'LineString': {
      // One position on the earth is enough to keep the line. An empty list gives no item but
      // doesn't make the reading partial, as no position was lost.
      const latlngs = keepPlaces(reading, coordinates.map(toPoint), 1);
      const type = kindFor(properties, 'line', 'line');
      const color = type === 'track' ? defaultObjectColor : areaColor;
      // A bearing line has its start as its place too.
      return latlngs && { type, latlngs, ...(type === 'bearing' && { latlng: latlngs[0] }), color, name: 'Line' };
    }
    case 'Polygon': {
      // Must come before the check for holes: several circles of a range are no loss once the
      // centre is found.
      const rings = readRings(properties, coordinates as Position[]);
      if (rings) return rings;
      if (coordinates.length > 1) reading.isPartial = true; // holes
      const latlngs = keepPlaces(reading, asList(coordinates[0]).map(toPoint), 1);
      const type = kindFor(properties, 'area', 'polygon');
      const look =
        type === 'highlight' ? { color: highlightColor, name: 'Highlight' } : { color: areaColor, name: 'Polygon' };
      return latlngs && { type, latlngs, ...look };
    }
    case 'MultiPolygon': {
      // Only the outer ring of each polygon is looked at. This geometry is read for ranges and
      // sectors alone; other multipolygons give no item and make the reading partial.
      const rings = readRings(properties, coordinates.map((polygon) => asList(polygon)[0]) as Position[]);
      if (!rings) reading.isPartial = true;
      return rings;
    }
    // Other geometries, such as MultiPoint or GeometryCollection, are left out, and the reading
    // tells so.
    default:
      reading.isPartial = true;
      return undefined;
  }
}

/**
 * Blank texts, null and booleans are passed over, while a number counts, even 0: of ' ' and 7 it
 * gives '7'. A text that is found keeps its outer blanks.
 */
const firstText = (...values: unknown[]): string | undefined =>
  values.find((value) => typeof value === 'number' || (typeof value === 'string' && value.trim() !== ''))?.toString();

/**
 * A feature without a geometry is skipped without making the reading partial. The geometry is read
 * before the properties are applied, because the kind decides which of them matter.
 */
function readFeature(reading: Reading, feature: unknown): ReadItem | undefined {
  if (!isRecord(feature) || !isRecord(feature.geometry)) return undefined;
  const properties = isRecord(feature.properties) ? feature.properties : {};
  const shape = readShape(reading, feature.geometry, properties);
  if (!shape) return undefined;
  const { color, stroke, fill, 'marker-color': markerColor, sar, clue, visible, pinIcon, iconSize, photo } = properties;
  const { customRadii, b1, b2, outer, inner, 'stroke-width': thickness, 'fill-opacity': fillOpacity } = properties;
  // The shape is spread first so that the lines after it can replace its name and colour. Of the
  // colours, just the first that isn't blank is tried: if readColor can't use it, the shape's own
  // colour is taken, not the next property.
  const record = {
    ...shape,
    name: firstText(properties.name, properties.title) ?? shape.name,
    desc: firstText(properties.desc, properties.description) ?? '',
    color: readColor(firstText(color, stroke, markerColor, fill)) ?? shape.color,
    sar,
    clue,
    visible,
    photo,
    ...(shape.latlngs ? { thickness, fillOpacity } : { pinIcon, iconSize }),
    ...(shape.type === 'range' && { customRadii, thickness }),
    ...(shape.type === 'sector' && { b1, b2, outer, inner, thickness, fillOpacity }),
    startedAt: parseTimeMs(properties.startedAt),
    endedAt: parseTimeMs(properties.endedAt),
  };
  const item = readItem(record);
  // Lets addReadItems lead clues to their assignment. As text, an id of 12 matches a clue whose
  // assignmentId is 12 or '12'.
  const fileId = isAssignmentKind(shape.type) ? firstText(properties.id) : undefined;
  return item && { ...item, folder: firstText(properties.folder), fileId };
}

export function readGeoJson(file: unknown): Reading {
  const { type, features, opperiods } = isRecord(file) ? file : {};
  const list = type === 'FeatureCollection' && Array.isArray(features) ? features : type === 'Feature' ? [file] : null;
  // An empty collection is complete, but a file that is neither a collection nor a feature is
  // partial. Periods are read in either case.
  const reading: Reading = { items: [], periods: readPeriods(opperiods), isPartial: list === null };
  for (const feature of list ?? []) {
    const item = readFeature(reading, feature);
    if (item) reading.items.push(item);
  }
  return reading;
}
