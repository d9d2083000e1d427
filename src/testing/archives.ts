/** A small saved map for tests. */
import type { ArchiveMetadata, ArchiveRecord } from '../archives/archive-record';
import type { RegisteredArchive } from '../map/renderer/registered-archives';

export const makeArchiveRecord = (fields: Partial<ArchiveRecord> = {}): ArchiveRecord => ({
  id: 'a1',
  name: 'Ridge',
  fileName: 'a1.pmtiles',
  minLat: 45,
  minLon: 7,
  maxLat: 46,
  maxLon: 8,
  minZoom: 0,
  maxZoom: 12,
  tileType: 1,
  tileTypeName: 'mvt',
  attribution: '',
  size: 1000,
  kind: 'tiles',
  bundled: false,
  importedAt: 0,
  ...fields,
});

export const makeVectorArchive = (
  metadata: ArchiveMetadata,
  fields: Partial<ArchiveRecord> = {},
): RegisteredArchive => ({
  id: 'a1',
  record: makeArchiveRecord(fields),
  tileUrl: 'pmtiles://a1.pmtiles',
  isVector: true,
  metadata,
});
