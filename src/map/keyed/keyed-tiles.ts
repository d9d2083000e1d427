/** The tiles of the keyed basemaps that aren't Google's, and what the user is told when they fail. */
import { recordError } from '../../core/error-log';
import { markForTranslation, translateText } from '../../core/i18n/translation';
import { showToast } from '../../ui/toasts';
import { fetchProviderTile, isTransient, mayNotify, noteFailure } from './provider-requests';
import { getKeyProvider, keyedBasemaps } from './provider-table';
import { dropResolver, findResolver, MapKeyMissingError } from './tile-resolvers';

/**
 * Reads the addresses that keyedTileTemplate makes once the map has filled in the numbers; the two
 * must change together. The order is z, x, y. The pattern covers the whole address, so anything
 * before or after gives null.
 */
export function parseKeyedTileUrl(url: string): { base: string; z: number; x: number; y: number } | null {
  const parts = url.match(/^quarl-keyed:\/\/(\w+)\/(\d+)\/(\d+)\/(\d+)$/);
  return parts && { base: parts[1], z: Number(parts[2]), x: Number(parts[3]), y: Number(parts[4]) };
}

async function requestTile(url: string, signal?: AbortSignal): Promise<ArrayBuffer> {
  const tile = parseKeyedTileUrl(url);
  if (!tile) throw new Error('bad keyed tile url');
  // An id that isn't in the table stands in for its own provider. The request then goes on to
  // findResolver, whose error names the unknown map.
  const provider = keyedBasemaps.get(tile.base)?.provider ?? tile.base;
  const providerName = getKeyProvider(provider)?.name ?? 'The provider';
  return fetchProviderTile({
    provider,
    providerName,
    signal,
    // Called again for each attempt. After `renew` has dropped the resolver, the next call
    // therefore obtains a new address.
    async locate() {
      const resolver = await findResolver(tile.base);
      return {
        url: resolver.locate(tile.z, tile.x, tile.y),
        renew: resolver.expiry ? () => dropResolver(tile.base, resolver) : undefined,
      };
    },
    refusals: [401, 403],
    // Made from the name and the status alone, so the address with its key doesn't get into the
    // message.
    describeFailure: (status) => new Error(`${providerName} answered ${status}`),
  });
}

/**
 * noteFailure passes the error on after noting the tile, so the caller still has to handle it.
 */
export const fetchKeyedTile = (url: string, signal?: AbortSignal): Promise<ArrayBuffer> =>
  noteFailure(url, requestTile(url, signal));

/** Tells the user, at most once a minute for each provider whose key is missing, and once for everything else. */
export function noteKeyedTileFailure(error: unknown): void {
  const provider = error instanceof MapKeyMissingError ? error.provider : 'tiles';
  // All errors other than a missing key share one subject. A second one within the minute is
  // neither shown nor recorded, even if it is of another kind.
  if (!mayNotify(provider)) return;
  const message = error instanceof Error ? error.message : '';
  if (error instanceof MapKeyMissingError) {
    const v = getKeyProvider(provider)?.name ?? translateText('This map');
    showToast(translateText('{v} needs your key — Map Data ▸ Map provider keys', { v }), { type: 'warn' });
  } else if (isTransient(error)) {
    console.warn('keyed-tiles', message);
    showToast(translateText('Map tiles: {message}', { message: translateText(message) }), { type: 'warn' });
  } else {
    // Unlike a busy provider, which may soon answer again and goes only to the console, this goes
    // into the error log.
    recordError(error, 'keyed-tiles', 'warn');
    const v = translateText(message || markForTranslation('failed to load'));
    showToast(translateText('Map tiles: {v}', { v }), { type: 'warn' });
  }
}
