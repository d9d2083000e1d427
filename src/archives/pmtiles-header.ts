/** The first 127 bytes of a PMTiles archive (version 3). */
import type { ArchiveBounds } from './archive-record';

export const headerLength = 127;

/** Offsets are from the start of the file, all lengths in bytes. */
export type PmtilesHeader = {
  rootOffset: number;
  rootLength: number;
  metadataOffset: number;
  metadataLength: number;
  leavesOffset: number;
  leavesLength: number;
  tileDataOffset: number;
  tileDataLength: number;
  addressedTiles: number;
  tileEntries: number;
  tileContents: number;
  /** Whether the contents lie in the order of their tiles. */
  isClustered: boolean;
  tileCompression: number;
  tileType: number;
  minZoom: number;
  maxZoom: number;
  bounds: ArchiveBounds;
  center: { zoom: number; lon: number; lat: number };
};

const uncompressed = 1;

export function encodeHeader(fields: PmtilesHeader): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(headerLength);
  bytes.set(new TextEncoder().encode('PMTiles\x03'));
  const view = new DataView(bytes.buffer);
  const longs = [
    fields.rootOffset,
    fields.rootLength,
    fields.metadataOffset,
    fields.metadataLength,
    fields.leavesOffset,
    fields.leavesLength,
    fields.tileDataOffset,
    fields.tileDataLength,
    fields.addressedTiles,
    fields.tileEntries,
    fields.tileContents,
  ];
  for (const [index, value] of longs.entries()) view.setBigUint64(8 + 8 * index, BigInt(value), true);
  const { tileCompression, tileType, minZoom, maxZoom, bounds, center } = fields;
  bytes.set([Number(fields.isClustered), uncompressed, tileCompression, tileType, minZoom, maxZoom], 96);
  const setDegrees = (offset: number, degrees: number) => view.setInt32(offset, Math.round(degrees * 10_000_000), true);
  setDegrees(102, bounds.minLon);
  setDegrees(106, bounds.minLat);
  setDegrees(110, bounds.maxLon);
  setDegrees(114, bounds.maxLat);
  bytes[118] = center.zoom;
  setDegrees(119, center.lon);
  setDegrees(123, center.lat);
  return bytes;
}
