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
  const events = [{ sourceId: 'base', tile }, { sourceId: 'base', tile }, { sourceId: 'gone', tile }, {}];
  const isNews = events.map((event) => noteFailedTile(event as never));
  expect(isNews).toEqual([true, false, true, true]);
  retryFailedTiles();
  expect(reloadTiles).not.toHaveBeenCalled();
  vi.stubGlobal('navigator', { onLine: true });
  retryFailedTiles();
  retryFailedTiles();
  expect(reloadTiles).toHaveBeenCalledExactlyOnceWith(expect.anything(), 'base', expect.any(Function));
  const isWanted = vi.mocked(reloadTiles).mock.calls[0][2];
  expect([isWanted({ z: 3, x: 1, y: 2 }, true), isWanted({ z: 3, x: 1, y: 3 }, true)]).toEqual([true, false]);
});

test('while tiles are missing they are asked for again after 5 s, every 15 s for two minutes, and then every 60 s', () => {
  vi.useFakeTimers();
  vi.mocked(reloadTiles).mockReset();
  setCurrentMap({ getSource: () => ({}) } as unknown as MapView);
  vi.stubGlobal('document', { hidden: false });
  const start = Date.now();
  const times: number[] = [];
  const fail = () =>
    noteFailedTile({ sourceId: 'base', tile: { tileID: { canonical: { z: 3, x: 1, y: 2 } } } } as never);
  vi.mocked(reloadTiles).mockImplementation(() => {
    times.push((Date.now() - start) / 1000);
    if (times.length !== 11) fail();
  });
  fail();
  vi.advanceTimersByTime(400_000);
  expect(times).toEqual([5, 20, 35, 50, 65, 80, 95, 110, 125, 185, 245]);
  fail();
  vi.advanceTimersByTime(5000);
  expect(times.at(-1)).toBe(405);
});
