/** The box around a geometry, which also tells whether the geometry is sound. */
import type { Geometry, Position } from 'geojson';

type Box = { minLat: number; minLon: number; maxLat: number; maxLon: number };

/** How deep the positions of a geometry lie in its lists. */
const depths: Record<Exclude<Geometry['type'], 'GeometryCollection'>, number> = {
  Point: 0,
  MultiPoint: 1,
  LineString: 1,
  Polygon: 2,
  MultiLineString: 2,
  MultiPolygon: 3,
};

/** Null for what is no sound geometry: the renderer would then show no feature of the source at all. */
export function geometryBounds(geometry: Geometry | null | undefined): Box | null {
  const box = { minLat: Infinity, minLon: Infinity, maxLat: -Infinity, maxLon: -Infinity };
  return extendByGeometry(box, geometry) && box.minLon <= box.maxLon ? box : null;
}

function extendByGeometry(box: Box, geometry: Geometry | null | undefined): boolean {
  if (!geometry) return false;
  if (geometry.type === 'GeometryCollection') {
    const parts: unknown = geometry.geometries;
    return Array.isArray(parts) && parts.every((part) => extendByGeometry(box, part));
  }
  return Object.hasOwn(depths, geometry.type) && extendByPositions(box, geometry.coordinates, depths[geometry.type]);
}

function extendByPositions(box: Box, coordinates: unknown, depth: number): boolean {
  if (!Array.isArray(coordinates)) return false;
  if (depth > 0) return coordinates.every((part) => extendByPositions(box, part, depth - 1));
  const [lng, lat] = coordinates as Position;
  if (!Number.isFinite(lng) || !Number.isFinite(lat)) return false;
  box.minLon = Math.min(box.minLon, lng);
  box.maxLon = Math.max(box.maxLon, lng);
  box.minLat = Math.min(box.minLat, lat);
  box.maxLat = Math.max(box.maxLat, lat);
  return true;
}
