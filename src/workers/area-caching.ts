/** Stores the tiles of an area when a page asks for it. */
import { clampToGrid, latToTileY, lonToTileX } from '../archives/tile-maths';
import { fetchData } from '../core/fetch-data';
import { type MessageToWorker, TILE_CACHE_NAME } from '../core/tile-caches';
import { keepTile } from './kept-responses';

const limit = 12_000; // tiles
const groupSize = 8;

type Area = Extract<MessageToWorker, { type: 'CACHE_TILES' }>;

/** By zoom, then column, then row, until the limit. */
function* listTileUrls({ bounds, zoomLevels, tileUrl }: Area): Generator<string> {
  const { north, south, east, west } = bounds;
  for (const z of new Set(zoomLevels)) {
    const range = (one: number, other: number) =>
      [Math.min(one, other), Math.max(one, other)].map((index) => clampToGrid(index, z));
    const [left, right] = range(lonToTileX(west, z), lonToTileX(east, z));
    const [top, bottom] = range(latToTileY(north, z), latToTileY(south, z));
    for (let x = left; x <= right; x++) {
      for (let y = top; y <= bottom; y++) {
        const place = tileUrl.replace('{z}', String(z)).replace('{x}', String(x)).replace('{y}', String(y));
        yield place.replace('{s}', 'a').replace('{r}', '');
      }
    }
  }
}

function takeUrls(area: Area): string[] {
  const urls: string[] = [];
  for (const url of listTileUrls(area)) {
    urls.push(url);
    if (urls.length === limit) break;
  }
  return [...new Set(urls)];
}

async function cacheTile(cache: Cache, url: string): Promise<boolean> {
  if (await cache.match(url, { ignoreVary: true })) return false;
  const request = new Request(url, { mode: 'no-cors' });
  const response = await fetchData(request);
  if (!response.ok && response.type !== 'opaque') return false;
  return keepTile(request, response, TILE_CACHE_NAME);
}

/** Answers how many tiles are new. */
export async function cacheTilesForArea(area: Area): Promise<number> {
  const cache = await caches.open(TILE_CACHE_NAME);
  const urls = takeUrls(area);
  let count = 0;
  for (let start = 0; start < urls.length; start += groupSize) {
    const group = urls.slice(start, start + groupSize).map((url) => cacheTile(cache, url));
    const results = await Promise.allSettled(group);
    count += results.filter((result) => result.status === 'fulfilled' && result.value).length;
  }
  return count;
}
