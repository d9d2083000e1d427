/*
 * Checks the lists of tile addresses that the two planners make, without a map or a network. The
 * source's address is just `z/x/y`, so zooms and columns can be read back from the text, and the
 * order of the list is the order of fetching.
 */
import { expect, test } from 'vitest';
import { planRasterPrefetch, planVectorPrefetch, type RasterPlan } from './prefetch-plan';

const source = { key: 'a', url: '{z}/{x}/{y}', maxZoom: 19 };
/** A view of 2 by 1 tiles at zoom 13. */
const bounds = { minLon: 8.01, maxLon: 8.08, minLat: 46.51, maxLat: 46.52 };
const plan: RasterPlan = {
  bounds,
  zoom: 12,
  isDeep: false,
  bufferScale: 1,
  cap: 10_000,
  zoomOffset: 1,
  lead: { x: 0, y: 0 },
};

/**
 * Parsing stops at the first slash, and a Set keeps the order in which the zooms first appear, so
 * this shows their order too.
 */
const zoomsOf = (urls: string[]): number[] => [...new Set(urls.map((url) => Number.parseInt(url, 10)))];
const columnsOf = (urls: string[], zoom: number): number[] => {
  const columns = urls.filter((url) => url.startsWith(`${zoom}/`)).map((url) => Number(url.split('/')[1]));
  return [Math.min(...columns), Math.max(...columns)];
};

test('the view itself comes first, then its rings, from the map’s zoom outward', () => {
  const { urls } = planRasterPrefetch(plan, [source]);
  expect(urls.slice(0, 2)).toEqual(['13/4278/2897', '13/4279/2897']);
  expect(zoomsOf(urls)).toEqual([13, 12, 14, 11, 15, 16]);
  expect(columnsOf(urls, 13)).toEqual([4275, 4282]);
});

// A fast pass has 3 rings at the map's zoom: columns 4278 to 4279 become 4275 to 4282, and a lead
// of 10 moves only the right edge, to 4292.
test('the surroundings reach further where the map is going', () => {
  const { urls } = planRasterPrefetch({ ...plan, lead: { x: 10, y: 0 } }, [source]);
  expect(columnsOf(urls, 13)).toEqual([4275, 4292]);
});

test('a deep pass adds the overview, and images begin at zoom 10', () => {
  const low = { ...plan, zoom: 8, cap: 1_000_000 };
  expect(zoomsOf(planRasterPrefetch(low, [source]).urls)).toEqual([11, 12]);
  const deep = planRasterPrefetch({ ...low, isDeep: true }, [source]).urls;
  expect(zoomsOf(deep).sort((a, b) => a - b)).toEqual([2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13]);
});

test('nothing is asked for beyond the source’s own zooms', () => {
  expect(Math.max(...zoomsOf(planRasterPrefetch(plan, [{ ...source, maxZoom: 13 }]).urls))).toBe(13);
  expect(Math.max(...zoomsOf(planVectorPrefetch({ ...plan, zoom: 16 }, [{ ...source, maxZoom: 14 }]).urls))).toBe(14);
});

// Each source may give 9 / 2 rounded up, so 5. Of the 10 queued the last is cut off, which leaves
// 4 for the second source.
test('the sources share the cap', () => {
  const { queued, urls } = planRasterPrefetch({ ...plan, cap: 9 }, [source, { ...source, url: 'b/{z}/{x}/{y}' }]);
  expect([queued, urls.length]).toEqual([10, 9]);
  expect(urls.filter((url) => url.startsWith('b'))).toHaveLength(4);
});
