/** Natural Earth's TopoJSON joins shapes across the date line: these functions cut them there again. */
import { intersection } from 'polyclip-ts';

const world = [makeBox(-180, -90, 180, 90)];

export function makeBox(west, south, east, north) {
  return [
    [west, south],
    [east, south],
    [east, north],
    [west, north],
    [west, south],
  ];
}

/** The rings of each polygon of a GeoJSON feature. */
export const listPolygons = ({ geometry }) =>
  (geometry.type === 'Polygon' ? [geometry.coordinates] : geometry.coordinates).filter((rings) => rings.length > 0);

/** Longitudes that run on beyond 180° where the ring crosses the date line. */
export function unwrapRing(ring) {
  const unwrapped = [];
  for (const [longitude, latitude] of ring) {
    const turns = unwrapped.length > 0 ? Math.round((unwrapped.at(-1)[0] - longitude) / 360) : 0;
    unwrapped.push([longitude + 360 * turns, latitude]);
  }
  return closeOverPole(unwrapped);
}

/** Antarctica's coast goes once around the world. */
function closeOverPole(ring) {
  const [first] = ring;
  const last = ring.at(-1);
  if (Math.abs(last[0] - first[0]) < 1) return ring;
  const pole = first[1] < 0 ? -90 : 90;
  return [...ring, [last[0], pole], [first[0], pole], first];
}

/** The polygon's parts between -180° and 180°. */
export function splitAtDateLine(polygon) {
  const rings = polygon.map(unwrapRing);
  const longitudes = rings[0].map(([longitude]) => longitude);
  const west = Math.min(...longitudes);
  const east = Math.max(...longitudes);
  if (west >= -180 && east <= 180) return [rings];

  const aligned = rings.map((ring) => moveInto(ring, west, east));
  return [-360, 0, 360].flatMap((shift) =>
    intersection(
      world,
      aligned.map((ring) => moveRing(ring, shift)),
    ),
  );
}

const moveRing = (ring, shift) => ring.map(([longitude, latitude]) => [longitude + shift, latitude]);

/** Holes were unwrapped by themselves and may lie one turn beside their polygon. */
function moveInto(ring, west, east) {
  if (ring[0][0] > east) return moveRing(ring, -360);
  return ring[0][0] < west ? moveRing(ring, 360) : ring;
}

const earthRadius = 6371; // km

/** In km². */
export function measureRingArea(ring) {
  const points = unwrapRing(ring);
  let sum = 0;
  for (let index = 1; index < points.length; index++) {
    const [longitude, latitude] = points[index].map(toRadians);
    const [previousLongitude, previousLatitude] = points[index - 1].map(toRadians);
    sum += (longitude - previousLongitude) * (2 + Math.sin(latitude) + Math.sin(previousLatitude));
  }
  return Math.abs((sum * earthRadius ** 2) / 2);
}

const toRadians = (degrees) => (degrees * Math.PI) / 180;
