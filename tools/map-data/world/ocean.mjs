/** The ocean: what the land leaves of the world. */
import { difference } from 'polyclip-ts';
import { feature } from 'topojson-client';
import { clipRing, listPolygons, makeBox, splitAtDateLine } from './rings.mjs';

/** Degrees. The renderer leaves out islands of a polygon that has many hundred, so the ocean comes in cells. */
const cellSize = 45;
/** Cells overlap, or the map would show a hairline between them. */
const overlap = 0.5;

/** `atlas` is the TopoJSON of all land. Returns the rings of each polygon. */
export function makeOcean(atlas) {
  const land = feature(atlas, atlas.objects.land).features.flatMap(listPolygons).flatMap(splitAtDateLine);
  return listCells().flatMap((cell) => {
    const landInCell = land
      .map((polygon) => polygon.map((ring) => clipRing(ring, cell)).filter((ring) => ring.length > 2))
      .filter((polygon) => polygon.length > 0);
    return difference([makeBox(...cell)], ...landInCell);
  });
}

function listCells() {
  const cells = [];
  for (let west = -180; west < 180; west += cellSize) {
    for (let south = -90; south < 90; south += cellSize) {
      const east = Math.min(180, west + cellSize + overlap);
      const north = Math.min(90, south + cellSize + overlap);
      cells.push([west, south, east, north]);
    }
  }
  return cells;
}
