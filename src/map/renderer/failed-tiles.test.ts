import { expect, test, vi } from 'vitest';
import { type MapView, setCurrentMap } from '../map-view';
import { noteFailedTile, retryFailedTiles } from './failed-tiles';
import { reloadTiles } from './renderer-internals';

vi.mock('./renderer-internals', () => ({ reloadTiles: vi.fn() }));

test('failed tiles are asked for again, once, when there is a network and their source is still there', () => {
  const getSource = (id: string) => (id === 'gone' ? undefined : {});
  setCurrentMap({ getSource } as unknown as MapView);
  vi.stubGlobal('document', { hidden: false });
  vi.stubGlobal('navigator', { onLine: false });
  const tile = { tileID: { canonical: { z: 3, x: 1, y: 2 } } };
  for (const event of [{ sourceId: 'base', tile }, { sourceId: 'gone', tile }, {}]) noteFailedTile(event as never);
  retryFailedTiles();
  expect(reloadTiles).not.toHaveBeenCalled();
  vi.stubGlobal('navigator', { onLine: true });
  retryFailedTiles();
  retryFailedTiles();
  expect(reloadTiles).toHaveBeenCalledExactlyOnceWith(expect.anything(), 'base', expect.any(Function));
  const isWanted = vi.mocked(reloadTiles).mock.calls[0][2];
  expect([isWanted({ z: 3, x: 1, y: 2 }, true), isWanted({ z: 3, x: 1, y: 3 }, true)]).toEqual([true, false]);
});
