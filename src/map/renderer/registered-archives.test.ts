import { expect, test, vi } from 'vitest';
import { checkArchive } from '../../archives/archive-check';
import { mountArchive } from '../../archives/archive-reader';
import { getErrorLog } from '../../core/error-log';
import { makeArchiveRecord } from '../../testing/archives';
import { registerArchive, registeredArchives } from './registered-archives';

vi.mock(import('../../archives/archive-check'), { spy: true });
vi.mock(import('../../archives/archive-reader'), { spy: true });

function storeArchive(readMetadata: () => unknown, tileType = 1) {
  return vi
    .mocked(mountArchive)
    .mockReset()
    .mockResolvedValue({
      record: makeArchiveRecord({ tileType }),
      tileUrl: 'pmtiles://a1.pmtiles',
      pmtiles: { getMetadata: async () => readMetadata() } as never,
    });
}

test('an archive is opened once; images need no metadata', async () => {
  const mount = storeArchive(() => {
    throw new Error('not for images');
  }, 2);
  const archive = await registerArchive('a1');
  expect(archive).toMatchObject({ isVector: false, tileUrl: 'pmtiles://a1.pmtiles' });
  expect(await registerArchive('a1')).toBe(archive);
  expect(mount).toHaveBeenCalledOnce();
});

test('a vector archive whose metadata cannot be read is refused with the reason and a diagnosis in the log', async () => {
  storeArchive(() => {
    throw new Error('range refused');
  });
  vi.mocked(checkArchive).mockResolvedValue({
    id: 'a1',
    ok: false,
    stage: 'truncated',
    declaredBytes: 900,
    serverLength: 800,
    sizeOnDisk: 800,
    detail: 'short',
  });
  await expect(registerArchive('a1')).rejects.toMatchObject({
    name: 'ArchiveMetadataUnreadableError',
    quarlStorageOwn: true,
    message:
      '"Ridge" is a vector map whose layer list could not be read back. Without it there is nothing to draw, so the map would have been blank. Use Check on this map in Settings ▸ Map Data for the details.',
    cause: new Error('range refused'),
  });
  expect(getErrorLog().map(({ where }) => where)).toEqual([
    'archive-metadata-diagnosis',
    'archive-metadata-unreadable',
  ]);
  expect(getErrorLog()[0].message).toBe(
    'archive "Ridge": stage=truncated declared=900 served=800 onDisk=800 metaProbe=null detail=short',
  );
});

test('a vector archive without a layer list is refused, and tried again next time', async () => {
  storeArchive(() => ({ vector_layers: [] }));
  await expect(registerArchive('a1')).rejects.toMatchObject({
    name: 'ArchiveNoVectorLayersError',
    quarlStorageOwn: true,
    message:
      '"Ridge" is a vector map that carries no layer list, so there is nothing to draw from it. This one was saved without its schema and cannot be rendered — re-download the area, or save it from a raster basemap (USGS Topo) instead.',
  });
  expect(registeredArchives().size).toBe(0);
  storeArchive(() => ({ schema: 'shortbread' }));
  await expect(registerArchive('a1')).resolves.toMatchObject({ isVector: true });
});
