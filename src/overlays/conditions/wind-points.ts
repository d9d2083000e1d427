/** Where the wind is asked for, and what the forecast service answers. */
import type { FeatureCollection, Point } from 'geojson';
import { wrapLongitude } from '../../core/geo/utm';
import { readNumber } from '../../core/service-requests';
import { services } from '../../core/services';
import type { ViewBounds } from '../../map/lat-lng-bounds';
import { decomposeWindSpeed, windSpeedColour } from './wind-barbs';

type Sample = { lat: number; lon: number };

type WindPoint = {
  /** The speed. */
  knots: number;
  /**
   * Null where the service tells none. The place is kept all the same.
   */
  gust: number | null;
  /** Where it comes from. */
  dir: number;
  /**
   * The same direction, unrounded and from 0 to below 360, to turn a barb that is drawn pointing
   * north.
   */
  rotation: number;
  color: string;
  /**
   * Judged by the speed before rounding: 2.6 is calm although `knots` says 3.
   */
  calm: boolean;
  /** The image of the barb, and the speed that it shows. */
  icon: string;
  rounded: number;
};
export type WindPoints = FeatureCollection<Point, WindPoint>;

/**
 * Samples beyond this number are cut off the end of the list, which in a grid means its northern
 * rows.
 */
const mostSamples = 100;

/** The centres of as many cells as asked for, in as many rows as columns. */
export function windSampleGrid(
  bounds: Pick<ViewBounds, 'getWest' | 'getSouth' | 'getEast' | 'getNorth'>,
  count: number,
): Sample[] {
  // A count that is no square goes to a near one: 60 gives 8 by 8, so 64 samples.
  const side = Math.round(Math.sqrt(count));
  const [west, south] = [bounds.getWest(), bounds.getSouth()];
  const width = (bounds.getEast() - west) / side;
  const height = (bounds.getNorth() - south) / side;
  // Row by row from the south-west corner: with 8 columns, index 9 is the second cell of the
  // second row. Longitudes may pass 180 here, and `windQueryUrl` wraps them.
  return Array.from({ length: side * side }, (_, index) => ({
    lat: south + (Math.floor(index / side) + 0.5) * height,
    lon: west + ((index % side) + 0.5) * width,
  }));
}

/**
 * Undefined without samples, so that the caller sends nothing. The service gets two lists that
 * belong together by position: both must keep the same order and length.
 */
export function windQueryUrl(samples: readonly Sample[]): string | undefined {
  if (samples.length === 0) return undefined;
  const asked = samples.slice(0, mostSamples);
  const list = (values: number[]): string => values.map((value) => Number(value.toFixed(4))).join();
  const latitudes = list(asked.map(({ lat }) => Math.max(-90, Math.min(90, lat))));
  const longitudes = list(asked.map(({ lon }) => wrapLongitude(lon)));
  const current = 'wind_speed_10m,wind_direction_10m,wind_gusts_10m';
  return `${services.openMeteo}/v1/forecast?latitude=${latitudes}&longitude=${longitudes}&current=${current}&wind_speed_unit=kn`;
}

/**
 * The remainder keeps the sign in JavaScript, hence the second round: -90 becomes 270, and 725
 * becomes 5.
 */
const normaliseBearing = (degrees: number): number => (Number.isFinite(degrees) ? ((degrees % 360) + 360) % 360 : 0);

/** One place is answered with a record, several with a list. Places without wind are left out. */
export function windPointsFromJson(answer: unknown): WindPoints {
  const places = Array.isArray(answer) ? answer : [answer];
  // The empty list makes `flatMap` leave out a place that could not be read.
  return { type: 'FeatureCollection', features: places.flatMap((place) => readPlace(place) ?? []) };
}

/**
 * Takes whatever the answer holds, even null or a text. Without a finite position, speed and
 * direction there is no point.
 */
function readPlace(place: Record<string, unknown> | null | undefined): WindPoints['features'][number] | undefined {
  const current = place?.current as Record<string, unknown> | null | undefined;
  const coordinates = [readNumber(place?.longitude), readNumber(place?.latitude)];
  const [speed, direction] = [readNumber(current?.wind_speed_10m), readNumber(current?.wind_direction_10m)];
  if (![...coordinates, speed, direction].every(Number.isFinite)) return undefined;
  const gust = readNumber(current?.wind_gusts_10m);
  const knots = Math.round(speed);
  // The feathers go by the exact speed, the colour below by the rounded one, so that it fits the
  // number shown.
  const { calm, rounded } = decomposeWindSpeed(speed);
  const properties: WindPoint = {
    knots,
    gust: Number.isFinite(gust) ? Math.round(gust) : null,
    dir: Math.round(direction),
    rotation: normaliseBearing(direction),
    color: windSpeedColour(knots),
    calm,
    icon: calm ? 'wind-calm' : `wind-${rounded}`,
    rounded,
  };
  // GeoJSON puts the longitude first.
  return { type: 'Feature', geometry: { type: 'Point', coordinates }, properties };
}
