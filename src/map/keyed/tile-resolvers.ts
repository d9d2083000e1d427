/** Finds out where a keyed basemap's tiles are: from its own template, or by asking Bing Maps or Cesium ion. */
import { markForTranslation } from '../../core/i18n/translation';
import { services } from '../../core/services';
import { browserLanguage } from './google-sessions';
import { googleTileUrl } from './google-tiles';
import { providerAccess, type TileLocator, type TileResolver } from './provider-access';
import { getProviderKey, loadProviderKeys } from './provider-keys';
import { requestProvider, shareRequest } from './provider-requests';
import { getKeyProvider, type IonAsset, type KeyedBasemap, keyedBasemaps } from './provider-table';

/** Bing Maps and Cesium ion hand out addresses that end after an hour. */
const lifetime = 50 * 60_000;

/**
 * Thrown by `findResolver` before anything is requested. It carries the provider's id, so that a
 * catcher can tell which key is lacking; the message falls back to that id when the provider table
 * has no name for it.
 */
export class MapKeyMissingError extends Error {
  constructor(readonly provider: string) {
    super(`No ${getKeyProvider(provider)?.name ?? provider} key has been entered`);
  }
}

const encode = encodeURIComponent;

/**
 * The coordinates become digits, so plain text can replace them, once each. The key may stand in
 * several places and is encoded wherever it is put.
 */
export const fillTileTemplate =
  (template: string, key: string): TileLocator =>
  (z, x, y) =>
    template
      .replace('{z}', String(z))
      .replace('{x}', String(x))
      .replace('{y}', String(y))
      .replaceAll('{key}', () => encode(key)); // a function, because `$` has a meaning in a text

const azureTiles =
  (host: string, tileset: string, key: string): TileLocator =>
  (z, x, y) =>
    `${host}/map/tile?api-version=2024-04-01&tilesetId=${encode(tileset)}&zoom=${z}&x=${x}&y=${y}&tileSize=256&subscription-key=${encode(key)}`;

/** One digit for each level, from the whole world down. */
export function tileQuadkey(z: number, x: number, y: number): string {
  // Each digit is the column's bit plus twice the row's bit, highest bit first. For z 3, x 3, y 5
  // the sizes are 4, 2 and 1, which gives 2, 1, 3 and so "213". Zoom 0 gives an empty text.
  const digits = Array.from({ length: z }, (_, level) => {
    const size = 2 ** (z - 1 - level);
    return (Math.floor(x / size) % 2) + 2 * (Math.floor(y / size) % 2);
  });
  return digits.join('');
}

type BingMetadata = {
  authenticationResultCode?: string;
  resourceSets?: { resources?: { imageUrl?: string; imageUrlSubdomains?: string[] }[] }[];
};

/**
 * Asks once for the address pattern; the locator it returns then fills that pattern without
 * further requests. `resolveIonTileUrl` passes its own `base` when ion names another host.
 */
export async function resolveBingTileUrl(set: string, key: string, base = services.bingTiles): Promise<TileLocator> {
  const query = `output=json&uriScheme=https&include=ImageryProviders&key=${encode(key)}`;
  // Ends in exactly one slash, whether or not `base` had one.
  const host = base.replace(/\/?$/, '/');
  const response = await requestProvider(`${host}REST/v1/Imagery/Metadata/${encode(set)}?${query}`);
  // A body that isn't JSON becomes an empty object, so that the check below reports the HTTP
  // status instead of a parsing error.
  const answer: BingMetadata = (await response.json().catch(() => null)) ?? {};
  const code = answer.authenticationResultCode;
  // Both must hold: a successful status with another result code still counts as a refusal.
  if (!response.ok || code !== 'ValidCredentials') {
    throw new Error(`Bing Maps did not accept the key (${code || response.status})`);
  }
  const { imageUrl, imageUrlSubdomains } = answer.resourceSets?.[0]?.resources?.[0] ?? {};
  if (!imageUrl) throw new Error(markForTranslation('Bing Maps sent no tile address'));
  const hosts = imageUrlSubdomains ?? [];
  // Neighbouring tiles take turns among the hosts: with four of them, x 3 and y 5 give index 0.
  // Without hosts the index is NaN, which finds nothing, and the placeholder becomes empty.
  return (z, x, y) =>
    imageUrl
      .replace('{subdomain}', hosts[(x + y) % hosts.length] ?? '')
      .replace('{quadkey}', tileQuadkey(z, x, y))
      .replace('{culture}', browserLanguage());
}

type IonAnswer = {
  message?: string;
  type?: string;
  externalType?: string;
  options?: Record<string, string | undefined>;
};

/**
 * Ion answers with the service that has the tiles and with the credentials for it. The locator is
 * built from those, not from the ion token; for Bing this takes a second request.
 */
export async function resolveIonTileUrl({ asset, options }: IonAsset, token: string): Promise<TileLocator> {
  const query = new URLSearchParams({ access_token: token });
  if (options) query.set('options', JSON.stringify(options));
  const response = await requestProvider(`${services.ionTiles}/v1/assets/${asset}/endpoint?${query}`);
  const answer: IonAnswer = (await response.json().catch(() => null)) ?? {};
  if (!response.ok) throw new Error(`Cesium ion refused the token (${answer.message || response.status})`);
  const {
    url,
    key = '',
    session = '',
    mapStyle,
    tilesetId = '',
    'subscription-key': azureKey = '',
  } = answer.options ?? {};
  // `azureTiles` puts a slash of its own after the host. An empty or absent address falls through
  // to the one in `services`.
  const host = url?.replace(/\/$/, '');
  switch (answer.externalType) {
    case 'BING':
      // A default parameter replaces only undefined, so an empty address has to be turned into
      // that.
      return resolveBingTileUrl(mapStyle || 'Aerial', key, url || undefined);
    case 'GOOGLE_2D_MAPS':
      return (z, x, y) => googleTileUrl(host || services.googleTiles, `${z}/${x}/${y}`, session, key);
    case 'AZURE_MAPS':
      return azureTiles(host || services.azureTiles, tilesetId, azureKey);
  }
  const form = answer.externalType || answer.type || 'unknown';
  throw new Error(`This Cesium ion asset is served in a form QUARLITH cannot draw (${form})`);
}

/**
 * An expiry of 0 means that the address doesn't end, as it is built here from the key alone. Bing
 * and ion have to be asked, and their addresses get a time limit. Google sources must be turned
 * away before the last choice, which takes whatever isn't Bing for ion.
 */
async function makeResolver({ source, provider, label }: KeyedBasemap, key: string): Promise<TileResolver> {
  if ('url' in source) {
    return { locate: fillTileTemplate(services[`${provider}Tiles`] + source.url, key), key, expiry: 0 };
  }
  if ('azure' in source) return { locate: azureTiles(services.azureTiles, source.azure, key), key, expiry: 0 };
  if ('google' in source) throw new Error(`${label} has no tile source`);
  const locate = await ('bing' in source ? resolveBingTileUrl(source.bing, key) : resolveIonTileUrl(source.ion, key));
  return { locate, key, expiry: Date.now() + lifetime };
}

export async function findResolver(id: string): Promise<TileResolver> {
  const basemap = keyedBasemaps.get(id);
  if (!basemap) throw new Error(`Unknown map ${id}`);
  // Must come before `getProviderKey`, whose answer decides between going on and asking for a key.
  await loadProviderKeys();
  const key = getProviderKey(basemap.provider);
  if (!key) throw new MapKeyMissingError(basemap.provider);
  const known = providerAccess.resolvers.get(id);
  // A stored resolver serves only the key it was made with. One made at 12:00 with a time limit is
  // used until 12:50, then replaced.
  if (known?.key === key && (known.expiry === 0 || known.expiry > Date.now())) return known;
  // The name includes the key, so that a call after a change of key doesn't share a request made
  // with the old one.
  return shareRequest(`${id} ${key}`, async () => {
    const resolver = await makeResolver(basemap, key);
    // The user may have changed the key meanwhile.
    if (key === getProviderKey(basemap.provider)) providerAccess.resolvers.set(id, resolver);
    // Those who wait get their resolver even when it wasn't stored.
    return resolver;
  });
}

export const getKeyedTileResolver = async (id: string): Promise<TileLocator> => (await findResolver(id)).locate;

/** Tiles fail together: only the first may drop the address, the others would drop the new one. */
export function dropResolver(id: string, resolver: TileResolver): void {
  if (providerAccess.resolvers.get(id) === resolver) providerAccess.resolvers.delete(id);
}
