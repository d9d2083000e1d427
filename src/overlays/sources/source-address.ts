/** Addresses of map services as people copy them, with what the app itself adds to each request. */
import { parseUrl } from '../../core/older-browsers';

/** What a request to a WMS or WFS says besides which service it is for. */
const requestWords = new Set(
  (
    'service request version format transparent crs srs width height bbox layers styles ' +
    'typename typenames outputformat srsname'
  ).split(' '),
);

/** People leave out the scheme, as in `gis.example.org/wms`. */
export const completeAddress = (url: string): string => (/^[a-z][\w+.-]*:\/\//i.test(url) ? url : `https://${url}`);

/** The address of the service alone, which may need a query of its own, such as `?map=…`. */
export function serviceAddress(address: string): string {
  const url = parseUrl(address);
  if (!url) return address;
  const own = [...url.searchParams].filter(([name]) => !requestWords.has(name.toLowerCase()));
  const query = new URLSearchParams(own).toString();
  return `${url.origin}${url.pathname}${query && `?${query}`}`;
}

export function queryValue(address: string, name: string): string | undefined {
  const entries = [...(parseUrl(address)?.searchParams ?? [])];
  return entries.find(([other]) => other.toLowerCase() === name)?.[1];
}

/** Published lists write the zoom and a choice of servers in their own way. */
export const tileTemplate = (template: string): string =>
  template.replace('{zoom}', '{z}').replace(/\{switch:([^,}]*)[^}]*\}/, '$1');

export const isTileTemplate = (template: string): boolean =>
  template.includes('{z}') && template.includes('{x}') && /\{-?y\}/.test(template);
