import { expect, test, vi } from 'vitest';
import { type MapView, setCurrentMap } from '../map-view';
import { noteFailedTile, recordTileGap, retryFailedTiles } from './failed-tiles';

const refreshTiles = vi.fn();
function showMap(): void {
  vi.stubGlobal('document', { hidden: false });
  refreshTiles.mockReset();
  const getSource = (id: string) => (id === 'gone' ? undefined : {});
  setCurrentMap({ getSource, refreshTiles } as unknown as MapView);
}

test('failed tiles are asked for again once, without those of sources that are gone', () => {
  showMap();
  const tile = { tileID: { canonical: { z: 3, x: 1, y: 2 } } };
  for (const event of [{ sourceId: 'base', tile }, { sourceId: 'base', tile }, { sourceId: 'gone', tile }, {}]) {
    noteFailedTile(event as never);
  }
  retryFailedTiles();
  retryFailedTiles();
  expect(refreshTiles).toHaveBeenCalledExactlyOnceWith('base', [{ z: 3, x: 1, y: 2 }]);
});

test('at most 256 tiles of a source wait, and they wait for the network', () => {
  showMap();
  for (let x = 0; x < 300; x++) {
    noteFailedTile({ sourceId: 'base', tile: { tileID: { canonical: { z: 9, x, y: 0 } } } } as never);
  }
  vi.stubGlobal('navigator', { onLine: false });
  retryFailedTiles();
  expect(refreshTiles).not.toHaveBeenCalled();
  vi.stubGlobal('navigator', { onLine: true });
  retryFailedTiles();
  expect(refreshTiles.mock.calls[0][1]).toHaveLength(256);
});

test('a source with tiles that were answered as empty is loaded anew as a whole', () => {
  showMap();
  recordTileGap('base');
  retryFailedTiles();
  expect(refreshTiles).toHaveBeenCalledExactlyOnceWith('base', undefined);
});
