/** What the map asks of saved archives beyond their storage. Until there are elevation archives, none is found. */
import type { ArchiveBounds, ArchiveRecord } from '../../archives/archive-record';
import { hook } from '../../core/hook';
import { services } from '../../core/services';

export type DemSource = { url: string; source: 'local' | 'network'; record: ArchiveRecord | null };

/** The saved elevation archive that fits the area best. */
export const findLocalDemArchive = hook(
  'findLocalDemArchive',
  async (_bounds: ArchiveBounds | null): Promise<ArchiveRecord | null> => null,
);

export const resolveDemSource = hook(
  'resolveDemSource',
  async (_wanted: { preferLocal: boolean; bounds: ArchiveBounds | null }): Promise<DemSource> => ({
    url: services.elevationTiles,
    source: 'network',
    record: null,
  }),
);

/** Opens a saved map as the basemap and moves the view there. */
export const useOfflineArchive = hook('useOfflineArchive', async (_id: string): Promise<void> => {});
