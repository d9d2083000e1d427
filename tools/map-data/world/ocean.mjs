/** The ocean: what the land leaves of the world. */
import { difference, union } from 'polyclip-ts';
import { feature } from 'topojson-client';
import { listPolygons, makeBox, splitAtDateLine } from './rings.mjs';

/** The renderer leaves out the smallest islands of a shape that has more. */
const mostRings = 500;

/** `atlas` is the TopoJSON of all land. Returns the rings of each polygon. */
export function makeOcean(atlas) {
  const land = feature(atlas, atlas.objects.land).features.flatMap(listPolygons).flatMap(splitAtDateLine);
  return difference([makeBox(-180, -90, 180, 90)], ...land);
}

/** Makes one shape of a tile's features: a see-through ocean would show where they meet, as at the date line. */
export function joinOcean(features) {
  if (features.length === 0) return features;
  const polygons = features.map(({ geometry }) => geometry.filter((ring) => ring.length > 3));
  const joined = union(...polygons);
  if (joined.some((rings) => rings.length > mostRings)) throw new Error('A tile of the ocean has too many islands');
  return [{ ...features[0], geometry: joined.flat().map((ring) => ring.map((point) => point.map(Math.round))) }];
}
