/** Fetches the pictures and letters of the map's style, so that a vector map has its symbols and names offline. */
import type { StyleSpecification } from 'maplibre-gl';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { parseUrl } from '../../core/older-browsers';
import { TILE_CACHE_NAME } from '../../core/tile-caches';
import type { MapView } from '../../map/map-view';
import { saveTile } from './tile-store';

const glyphRanges = ['0-255', '256-511', '512-767', '768-1023'];
const spriteFiles = ['.json', '.png', '@2x.json', '@2x.png'];

/** The styles dealt with since the page was loaded. */
const state = moduleState(() => ({ warmed: new Set<string>() }));

export async function warmStyleResources(map: MapView): Promise<void> {
  const style = map.getStyle();
  if (!style || !isOnline() || !globalThis.caches) return;
  const sprites = listSprites(style);
  const key = sprites[0] ?? style.glyphs ?? style.name;
  if (!key || state.warmed.has(key)) return;
  state.warmed.add(key);
  try {
    const cache = await caches.open(TILE_CACHE_NAME);
    const urls = [...sprites.flatMap((base) => spriteFiles.map((end) => base + end)), ...listGlyphs(style)];
    await Promise.allSettled(urls.filter(isOfOtherHost).map((url) => saveTile(cache, url)));
  } catch {
    state.warmed.delete(key); // the cache didn't open: the next pass tries again
  }
}

/** What comes with the app is kept with it. */
const isOfOtherHost = (url: string): boolean => parseUrl(url, location.href)?.origin !== location.origin;

const listSprites = ({ sprite }: StyleSpecification): string[] =>
  typeof sprite === 'string' ? [sprite] : (sprite ?? []).map(({ url }) => url);

function listGlyphs({ glyphs, layers }: StyleSpecification): string[] {
  if (!glyphs) return [];
  const fonts = layers.map((layer) => (layer.type === 'symbol' ? layer.layout?.['text-font'] : undefined));
  const stacks = fonts.filter(isFontList).map((names) => encodeURIComponent(names.join(',')));
  return [...new Set(stacks)].flatMap((stack) =>
    glyphRanges.map((range) => glyphs.replace('{fontstack}', stack).replace('{range}', range)),
  );
}

/** An expression begins with the name of its operation, and holds lists. */
const isFontList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((name) => typeof name === 'string');
