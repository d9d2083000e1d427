/** The map's renderer fails on latitudes beyond the poles, so positions there are left out. */
import { isRecord } from '../../core/is-record';

const isPosition = (value: unknown): value is number[] => Array.isArray(value) && typeof value[0] === 'number';
const isSound = ([lon, lat]: number[]): boolean => Number.isFinite(lon) && Number.isFinite(lat) && Math.abs(lat) <= 90;

/** The coordinates of a point, or lists of them in any depth. */
function keepSound(coordinates: unknown): unknown {
  if (!Array.isArray(coordinates)) return [];
  if (isPosition(coordinates)) return isSound(coordinates) ? coordinates : [];
  return coordinates.filter((part) => !isPosition(part) || isSound(part)).map(keepSound);
}

const isShape = (value: unknown): boolean =>
  !isRecord(value) || !Array.isArray(value.coordinates) || value.coordinates.length > 0;

/** A copy of any GeoJSON document. Geometries that have no position left are gone. */
export function keepSoundPositions(data: unknown): unknown {
  if (!isRecord(data)) return data;
  const { features, geometry, geometries, coordinates } = data;
  const result: Record<string, unknown> = { ...data };
  if (Array.isArray(features)) {
    result.features = features
      .map(keepSoundPositions)
      .filter((feature) => isRecord(feature) && isShape(feature.geometry));
  }
  if (isRecord(geometry)) result.geometry = keepSoundPositions(geometry);
  if (Array.isArray(geometries)) result.geometries = geometries.map(keepSoundPositions).filter(isShape);
  if (coordinates !== undefined) result.coordinates = keepSound(coordinates);
  return result;
}
