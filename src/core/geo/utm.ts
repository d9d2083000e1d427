/** Universal transverse Mercator (WGS 84): zones, bands and the projection in both directions, by Snyder's series. */
import type { LatLng } from './lat-lng';

export type UtmPosition = {
  zone: number;
  band: string;
  /** Whole metres. */
  easting: number;
  /** Whole metres from the equator, plus 10,000,000 south of it. */
  northing: number;
};

const semiMajorAxis = 6_378_137;
const e2 = 0.0066943799901413165; // first eccentricity squared
const ep2 = e2 / (1 - e2); // second eccentricity squared
const scaleFactor = 0.9996;
const falseEasting = 500_000;
const falseNorthing = 10_000_000;

const radians = (degrees: number): number => (degrees * Math.PI) / 180;
const degrees = (angle: number): number => (angle * 180) / Math.PI;

export const utmBandLetters = 'CDEFGHJKLMNPQRSTUVWX';

/** The longitude in [-180, 180). */
export function wrapLongitude(lng: number): number {
  if (lng >= -180 && lng < 180) return lng;
  return ((((lng + 180) % 360) + 360) % 360) - 180;
}

/** The longitude of a zone's central meridian, in degrees. */
export const centralMeridian = (zone: number): number => zone * 6 - 183;

export function getUtmZone(lat: number, lng: number): number {
  const wrapped = wrapLongitude(lng);
  // Norway's coast and Svalbard have wider zones.
  if (lat >= 56 && lat < 64 && wrapped >= 3 && wrapped < 12) return 32;
  if (lat >= 72 && lat < 84 && wrapped >= 0 && wrapped < 42) {
    if (wrapped < 9) return 31;
    if (wrapped < 21) return 33;
    return wrapped < 33 ? 35 : 37;
  }
  return Math.min(60, Math.max(1, Math.floor((wrapped + 180) / 6) + 1));
}

/** "Z" stands for the polar regions, which have no band. */
export function getUtmBandLetter(lat: number): string {
  if (lat < -80 || lat >= 84) return 'Z';
  return utmBandLetters[Math.min(19, Math.floor((lat + 80) / 8))];
}

/** Distance along the meridian from the equator, in metres. */
function meridianArc(phi: number): number {
  return (
    semiMajorAxis *
    ((1 - e2 / 4 - (3 * e2 ** 2) / 64 - (5 * e2 ** 3) / 256) * phi -
      ((3 * e2) / 8 + (3 * e2 ** 2) / 32 + (45 * e2 ** 3) / 1024) * Math.sin(2 * phi) +
      ((15 * e2 ** 2) / 256 + (45 * e2 ** 3) / 1024) * Math.sin(4 * phi) -
      ((35 * e2 ** 3) / 3072) * Math.sin(6 * phi))
  );
}

/** Easting `x` and northing `y` in metres, not rounded; the zone needn't be the point's own. */
export function latLngToUtmInZone(lat: number, lng: number, zone: number): { x: number; y: number } {
  const phi = radians(lat);
  const N = semiMajorAxis / Math.sqrt(1 - e2 * Math.sin(phi) ** 2);
  const T = Math.tan(phi) ** 2;
  const C = ep2 * Math.cos(phi) ** 2;
  const A = Math.cos(phi) * radians(lng - centralMeridian(zone));
  const east = A + ((1 - T + C) * A ** 3) / 6 + ((5 - 18 * T + T ** 2 + 72 * C - 58 * ep2) * A ** 5) / 120;
  const north =
    A ** 2 / 2 +
    ((5 - T + 9 * C + 4 * C ** 2) * A ** 4) / 24 +
    ((61 - 58 * T + T ** 2 + 600 * C - 330 * ep2) * A ** 6) / 720;
  return {
    x: scaleFactor * N * east + falseEasting,
    y: scaleFactor * (meridianArc(phi) + N * Math.tan(phi) * north) + (lat < 0 ? falseNorthing : 0),
  };
}

export function latLngToUtm(lat: number, lng: number): UtmPosition {
  const zone = getUtmZone(lat, lng);
  const { x, y } = latLngToUtmInZone(lat, wrapLongitude(lng), zone);
  return { zone, band: getUtmBandLetter(lat), easting: Math.round(x), northing: Math.round(y) };
}

/** The longitude isn't wrapped: west of zone 1 it is below -180. */
export function utmToLatLng(zone: number, north: boolean, easting: number, northing: number): LatLng {
  const y = north ? northing : northing - falseNorthing;
  const mu = y / scaleFactor / (semiMajorAxis * (1 - e2 / 4 - (3 * e2 ** 2) / 64 - (5 * e2 ** 3) / 256));
  const e1 = (1 - Math.sqrt(1 - e2)) / (1 + Math.sqrt(1 - e2));
  const phi =
    mu +
    ((3 * e1) / 2 - (27 * e1 ** 3) / 32) * Math.sin(2 * mu) +
    ((21 * e1 ** 2) / 16 - (55 * e1 ** 4) / 32) * Math.sin(4 * mu) +
    ((151 * e1 ** 3) / 96) * Math.sin(6 * mu);

  const C = ep2 * Math.cos(phi) ** 2;
  const T = Math.tan(phi) ** 2;
  const flattening = 1 - e2 * Math.sin(phi) ** 2;
  const N = semiMajorAxis / Math.sqrt(flattening);
  const R = (semiMajorAxis * (1 - e2)) / flattening ** 1.5;
  const D = (easting - falseEasting) / (N * scaleFactor);
  const latitudeShift =
    D ** 2 / 2 -
    ((5 + 3 * T + 10 * C - 4 * C ** 2 - 9 * ep2) * D ** 4) / 24 +
    ((61 + 90 * T + 298 * C + 45 * T ** 2 - 252 * ep2 - 3 * C ** 2) * D ** 6) / 720;
  const longitudeShift =
    D - ((1 + 2 * T + C) * D ** 3) / 6 + ((5 - 2 * C + 28 * T - 3 * C ** 2 + 8 * ep2 + 24 * T ** 2) * D ** 5) / 120;
  return {
    lat: degrees(phi - ((N * Math.tan(phi)) / R) * latitudeShift),
    lng: centralMeridian(zone) + degrees(longitudeShift / Math.cos(phi)),
  };
}
