/**
 * What is known about the hosts of map tiles and data: whose tiles are kept, whose may be read by the page, and whose
 * answers are never kept. The lists name services where there are some, so that a build that replaces a service
 * changes them too.
 */
import { services } from './services';

type Host = keyof typeof services | `${string}.${string}`;

const tilesReadableByPages: Host[] = [
  'openStreetMap',
  'osmFrance',
  'cyclosm',
  'openTopoMap',
  'esri',
  'services.arcgisonline.com',
  'esriMapTiles',
  'esriHostedTiles',
  'usgsBasemaps',
  'usgsElevation',
  'usgsCartography',
  'usgsHydrography',
  'imagery.nationalmap.gov',
  'basemaps.cartocdn.com',
  'eox',
  'versaTiles',
  'shortbreadTiles',
  'noaaCharts',
  'noaaMaritime',
  'blm',
  'forestService',
  'fishAndWildlife',
  'emodnet',
  'elevationTiles',
  'openSeaMap',
  'openSnowMap',
];

const featureServices: Host[] = ['fireDetections', 'wildfires'];

/** The public tile services whose tiles are kept when they have been seen. */
export const TILE_HOSTS: Host[] = [
  ...tilesReadableByPages,
  'openFreeMap',
  'openFreeMapRelief',
  'tile.waymarkedtrails.org',
  'tigerweb.geo.census.gov',
  'tiles.openrailwaymap.org',
  'openinframap.org',
  'tiles.wmflabs.org',
];

/** The hosts that let a page read their tiles (CORS). */
export const CORS_TILE_HOSTS: Host[] = [
  ...tilesReadableByPages,
  ...featureServices,
  'iowaMesonet',
  'noaaWeather',
  'fema',
  'mrlc',
  'account',
];

/** Answers that are worth nothing later, or concern the user alone. */
export const API_NO_CACHE_HOSTS: Host[] = [
  ...featureServices,
  'account',
  'iowaMesonet',
  'noaaWeather',
  'openMeteo',
  'openMeteoMarine',
  'metNorway',
  'api.weather.gov',
  'openElevation',
  'openTopoData',
  'geocoder',
  'overpassServers',
  'trailRouting',
  'earthquakes',
  'avalancheForecast',
];

/** The host name of an address or template; empty when there is none. */
function hostName(address: string): string {
  try {
    return new URL(address, globalThis.location?.href).hostname;
  } catch {
    return ''; // a service that this deployment doesn't have
  }
}

/** The names on a list as they are now. Templates tell their servers apart by `{s}`, which doesn't count. */
const listHosts = (list: Host[]): string[] =>
  list
    .flatMap((entry) =>
      entry in services ? services[entry as Exclude<keyof typeof services, 'turn'>] : `https://${entry}`,
    )
    .map((address) => address && hostName(address.replace('{s}.', '')))
    .filter((host) => host !== '');

/** Whether a host name is the entry's or one below it. */
export const hostMatches = (host: string, entry: string): boolean => host === entry || host.endsWith(`.${entry}`);

export const isOnHostList = (host: string, list: Host[]): boolean =>
  listHosts(list).some((entry) => hostMatches(host, entry));

/** Whether the page may read the tiles of this address, which may be a template. */
export function isCorsTileHost(url: string): boolean {
  const host = hostName(url.replace('{s}', 'a'));
  return host !== '' && listHosts(CORS_TILE_HOSTS).some((entry) => host.includes(entry));
}
