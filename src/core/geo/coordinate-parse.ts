/** Reads coordinates that people type or paste: decimal pairs, MGRS, UTM, and degrees with minutes and seconds. */
import type { LatLng } from './lat-lng';
import { mgrsColumnLetters, mgrsRowLetters } from './mgrs-letters';
import { utmToLatLng } from './utm';

export type ParsedCoordinate = LatLng & {
  kind: 'coordinate' | 'MGRS' | 'UTM' | 'DMS';
  /** Decimal numbers whose size shows that the longitude came first. */
  swapped: boolean;
};

/** Longer texts are no coordinates, and the patterns below would take long over them. */
const maxLength = 500;

export function parseCoordinateText(text: string): ParsedCoordinate | null {
  if (text.length > maxLength) return null;
  // A comma stands between the two values, or else is the decimal sign of many languages: 54,5"
  return readCoordinate(text) ?? readCoordinate(text.replace(/(?<=\d),(?=\d)/g, '.'));
}

function readCoordinate(text: string): ParsedCoordinate | null {
  const normalized = normalizeCoordText(text);
  if (!normalized) return null;
  const decimal = parseDecimalPair(normalized);
  if (decimal) return { ...decimal, kind: 'coordinate' };
  const mgrs = parseMgrs(normalized);
  if (mgrs) return { ...mgrs, kind: 'MGRS', swapped: false };
  const utm = parseUtm(normalized);
  if (utm) return { ...utm, kind: 'UTM', swapped: false };
  const dms = parseDmsPair(normalized);
  return dms && { ...dms, kind: 'DMS', swapped: false };
}

const longitudeLabel = String.raw`\b(?:longitude|long|lng|lon)\b\s*[:=]?\s*(?=[-+.\d])`;
const latitudeLabel = String.raw`\b(?:latitude|lat)\b\s*[:=]?\s*(?=[-+.\d])`;
const anyLabel = new RegExp(`${longitudeLabel}|${latitudeLabel}`, 'gi');
const longitudeFirst = new RegExp(String.raw`^${longitudeLabel}(.+?)[\s,;|/\\]*${latitudeLabel}(.+)$`, 'i');

/** One spelling for the signs, marks, labels and separators that documents and other programs use. */
export function normalizeCoordText(text: string): string {
  return text
    .replace(/[\u2212\u2012-\u2015]/g, '-')
    .replace(/[\u2032\u2019\u02BC\u00B4]/g, "'")
    .replace(/[\u2033\u201D\u3003]|''/g, '"')
    .replace(/[\u00BA\u02DA]/g, '°')
    .trim()
    .replace(/^(?:\(([^()]*)\)|\[([^[\]]*)\]|\{([^{}]*)\})$/, '$1$2$3')
    .trim()
    .replace(longitudeFirst, '$2, $1')
    .replace(anyLabel, '')
    .replace(/[;|/\\]/g, ',')
    .replace(/^[\s,]+|[\s,.]+$/g, '')
    .replace(/\s+/g, ' ')
    .replace(/ ?, ?/g, ', ');
}

/** A latitude or longitude; `axis` is known when a hemisphere letter stands beside the number. */
type Reading = { value: number; axis?: 'lat' | 'lng' };

function readValue(size: number, isNegative: boolean, before = '', after = ''): Reading | null {
  if (before && after) return null;
  const letter = (before || after).toUpperCase();
  if (!letter) return { value: isNegative ? -size : size };
  return {
    value: letter === 'S' || letter === 'W' ? -size : size,
    axis: letter === 'N' || letter === 'S' ? 'lat' : 'lng',
  };
}

/** Latitude first, unless the letters say otherwise. */
const orderReadings = (first: Reading, second: Reading): [Reading, Reading] =>
  first.axis === 'lng' || second.axis === 'lat' ? [second, first] : [first, second];

const isOnEarth = (lat: number, lng: number): boolean => Math.abs(lat) <= 90 && Math.abs(lng) <= 180;

function toPosition(lat: Reading, lng: Reading): LatLng | null {
  if (lat.axis === 'lng' || lng.axis === 'lat' || !isOnEarth(lat.value, lng.value)) return null;
  return { lat: lat.value, lng: lng.value };
}

function parseDecimal(text: string): Reading | null {
  const match = /^([NSEW]?)\s*([-+]?)(\d+(?:\.\d+)?)\s*°?\s*([NSEW]?)$/i.exec(text.trim());
  return match && readValue(Number(match[3]), match[2] === '-', match[1], match[4]);
}

export function parseDecimalPair(text: string): (LatLng & { swapped: boolean }) | null {
  // In "45.5 N 122.5 W" the letter belongs to the number before it; `parseDmsPair` reads this.
  if (/^[-+.\d]+\s+[NSEW]\s+[-+.\d]/i.test(text)) return null;
  const joined = text
    .replace(/(?<![^\s,])([NSEW])\s+(?=[-+.\d])/gi, '$1')
    .replace(/(\d)\s+([NSEW])(?![^\s,])/gi, '$1$2');
  const parts = joined.includes(',') ? joined.split(',') : joined.trim().split(/\s+/);
  const [first, second] = parts.map(parseDecimal);
  if (parts.length !== 2 || !first || !second) return null;

  let [lat, lng] = orderReadings(first, second);
  const swapped = lat === first && Math.abs(lat.value) > 90 && Math.abs(lat.value) <= 180 && Math.abs(lng.value) <= 90;
  if (swapped) [lat, lng] = [lng, lat];
  const position = toPosition(lat, lng);
  return position && { ...position, swapped };
}

/** Metres from the equator, or from the false origin in the south, below which a band has no point. */
const lowestNorthings: Record<string, number> = {
  C: 1_100_000,
  D: 2_000_000,
  E: 2_800_000,
  F: 3_700_000,
  G: 4_600_000,
  H: 5_500_000,
  J: 6_400_000,
  K: 7_300_000,
  L: 8_200_000,
  M: 9_100_000,
  N: 0,
  P: 800_000,
  Q: 1_500_000,
  R: 2_400_000,
  S: 3_500_000,
  T: 4_400_000,
  U: 5_300_000,
  V: 6_200_000,
  W: 7_000_000,
  X: 7_900_000,
};

const isUtmZone = (zone: number): boolean => zone >= 1 && zone <= 60;

function gridPosition(zone: number, band: string, easting: number, northing: number): LatLng | null {
  const point = utmToLatLng(zone, band >= 'N', easting, northing);
  const { lat } = point;
  // Whole metres can put a point of the antimeridian just beyond it.
  const lng = Math.abs(point.lng) < 180.0001 ? Math.min(180, Math.max(-180, point.lng)) : point.lng;
  return isOnEarth(lat, lng) ? { lat, lng } : null;
}

/** The south-west corner of the named square. */
export function parseMgrs(text: string): LatLng | null {
  const compact = text.replace(/\s/g, '').toUpperCase();
  const match = /^(\d{1,2})([C-HJ-NP-X])([A-HJ-NP-Z])([A-HJ-NP-V])((?:\d\d){0,5})$/.exec(compact);
  if (!match) return null;
  const [, zoneDigits, band, columnLetter, rowLetter, digits] = match;
  const zone = Number(zoneDigits);
  if (!isUtmZone(zone)) return null;
  const column = mgrsColumnLetters(zone).indexOf(columnLetter);
  if (column < 0) return null;

  const places = digits.length / 2;
  const withinSquare = (part: string): number => Number(part.padEnd(5, '0'));
  const easting = (column + 1) * 100_000 + withinSquare(digits.slice(0, places));
  const northing = mgrsRowLetters(zone).indexOf(rowLetter) * 100_000 + withinSquare(digits.slice(places));
  const missing = Math.max(0, lowestNorthings[band] - northing);
  return gridPosition(zone, band, easting, northing + Math.ceil(missing / 2_000_000) * 2_000_000);
}

/** Without a band letter the position is north of the equator. */
export function parseUtm(text: string): LatLng | null {
  const match = /^\s*(\d{1,2})\s*([C-HJ-NP-X])?\s+(\d{3,7})\s*m?E?\s+(\d{1,8})\s*m?N?\s*$/i.exec(text);
  if (!match) return null;
  const [, zone, band = 'N', easting, northing] = match;
  if (!isUtmZone(Number(zone))) return null;
  const readIn = (letter: string) => gridPosition(Number(zone), letter, Number(easting), Number(northing));
  const position = readIn(band.toUpperCase());
  if (!/s/i.test(band) || isInBandS(position)) return position;
  return readIn('M'); // "55S" was meant as zone 55 in the south
}

/** Band S is from 32° to 40° north, and whole metres can put a point of its edges just beyond them. */
const isInBandS = (position: LatLng | null): boolean =>
  position !== null && position.lat > 31.99 && position.lat < 40.01;

/** Where a pair without a comma falls into its two values. */
const dmsPairs = [
  /^([NSEW]\s*[-\d][^a-z]*)\s+([NSEW]\s*[-\d].*)$/i, // N 45 30 W 122 15
  /^(.*?\d[^a-z]*[NSEW])\s+(.+)$/i, // 45 30 N 122 15 W
  /^(-?[\d°'":.\s]+?)\s+((?:-|\d+(?:\.\d+)?[°:])[\d°'":.\s]*[EW]?)$/i, // 45:30 -122:15
];

function splitDmsPair(text: string): string[] | undefined {
  const parts = text.split(/\s*,\s*/);
  if (parts.length === 2) return parts;
  for (const pattern of dmsPairs) {
    const match = pattern.exec(text);
    if (match) return match.slice(1);
  }
}

const hemisphere = '(?:([NSEW])(?:orth|outh|ast|est)?)?';
const number = String.raw`(\d+(?:\.\d+)?)(?![\d.])`;
const dmsValue = new RegExp(
  String.raw`^${hemisphere}\s*(-?)${number}[°\s:]+(?:${number}['′\s:]*)?(?:${number}["″\s]*)?${hemisphere}$`,
  'i',
);

/** Null unless all of the text is understood: what is left over may be what turns the value into another one. */
function parseDms(text: string): Reading | null {
  const match = dmsValue.exec(text.trim());
  if (!match) return null;
  const [, before, sign, degrees, minutes = '0', seconds = '0', after] = match;
  if (Number(minutes) >= 60 || Number(seconds) >= 60) return null;
  // The sign is taken from the text: -0°30' has no negative number of degrees.
  return readValue(Number(degrees) + Number(minutes) / 60 + Number(seconds) / 3600, sign === '-', before, after);
}

export function parseDmsPair(text: string): LatLng | null {
  const [first, second] = splitDmsPair(text)?.map(parseDms) ?? [];
  if (!first || !second) return null;
  // House numbers and the like: whole numbers count only with a mark.
  if (Number.isInteger(first.value) && Number.isInteger(second.value) && !/[°'"′″]/.test(text)) return null;
  return toPosition(...orderReadings(first, second));
}
