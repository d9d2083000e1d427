/** Reads the glaciated areas of Natural Earth (1:50m), which no package holds, from a file of Marble's PN2 format. */
import { readFileSync } from 'node:fs';

const unitsPerDegree = 120;
const headerSize = 6;
const innerRing = 3;

/** Returns the rings of each polygon. */
export function readGlaciers() {
  const data = readFileSync(new URL('glaciers.pn2', import.meta.url));
  const polygons = [];
  let position = headerSize;
  while (position < data.length) {
    const kind = data.readUInt8(position);
    const { ring, end } = readRing(data, position + 5);
    if (kind === innerRing) polygons.at(-1).push(ring);
    else polygons.push([ring]);
    position = end;
  }
  return polygons;
}

/** Each node gives a place, and others as one-byte distances from it. */
function readRing(data, start) {
  const ring = [];
  let position = start + 4;
  for (let nodes = data.readUInt32BE(start); nodes > 0; nodes--) {
    const latitude = data.readInt16BE(position);
    const longitude = data.readInt16BE(position + 2);
    const followers = data.readUInt16BE(position + 4);
    position += 6;
    ring.push([longitude / unitsPerDegree, latitude / unitsPerDegree]);
    for (const end = position + 2 * followers; position < end; position += 2) {
      const north = latitude + data.readInt8(position);
      const east = longitude + data.readInt8(position + 1);
      ring.push([east / unitsPerDegree, north / unitsPerDegree]);
    }
  }
  return { ring, end: position };
}
