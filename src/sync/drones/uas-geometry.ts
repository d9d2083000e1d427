/** Where a drone's camera looks, and what of it the map shows. */
import type { Feature, FeatureCollection, Point, Polygon } from 'geojson';
import { destinationPoint } from '../../core/geo/great-circle';
import type { Attitude, MavlinkUpdate } from './mavlink-messages';

/**
 * `groundDistanceM` is measured along the ground from the point below the drone, not along the
 * line of sight.
 */
export type SensorPoint = { lat: number; lon: number; groundDistanceM: number };

/**
 * Makes optional fields required, with null in place of undefined: `armed?: boolean` becomes
 * `armed: boolean | null`.
 */
type Known<Fields> = { [Name in keyof Fields]-?: Exclude<Fields[Name], undefined> | null };

/** What the topic `uas.geometry` carries of each drone. Null stands for what isn't known. */
export type UasGeometryItem = { id: number; lat: number; lon: number; alt: number; hdg: number; ts: number } & Known<
  Pick<
    MavlinkUpdate,
    | 'armed'
    | 'battery'
    | 'voltage'
    | 'fixType'
    | 'satellites'
    | 'groundspeed'
    | 'climb'
    | 'attitude'
    | 'gimbal'
    | 'home'
  >
> & { spi: SensorPoint | null; fovCone: Polygon | null };

const usualPitch = -45; // degrees
const fieldOfView = 60; // degrees
/** Metres */
const usualRange = 400;
/**
 * Metres. Near the horizon the distance grows without bound: from 100 m up, a camera 1 degree
 * below it would look about 5.7 km away, which is cut to 5000.
 */
const farthestPoint = 5000;

/**
 * The second `% 360` is needed because a remainder keeps its sign in JavaScript: -190 gives -10,
 * then 350, then 170. The result runs from -180 up to, but without, 180.
 */
const wrapLongitude = (lng: number): number => ((((lng + 180) % 360) + 360) % 360) - 180;

function pointAt(lat: number, lon: number, bearing: number, distance: number): { lat: number; lon: number } {
  const point = destinationPoint({ lat, lng: lon }, bearing, distance);
  return { lat: point.lat, lon: wrapLongitude(point.lng) };
}

/**
 * `yawDeg` is used as a compass bearing, and `pitchDeg` is negative below the horizon.
 */
type Camera = { lat: number; lon: number; altAgl: number; yawDeg: number; pitchDeg: number; maxRangeM?: number };

/** Null for a drone on the ground, and for a camera that doesn't look down. */
export function sensorGroundPoint(camera: Camera): SensorPoint | null {
  const { lat, lon, altAgl, yawDeg, pitchDeg, maxRangeM = farthestPoint } = camera;
  const depression = -pitchDeg;
  if (!(Number.isFinite(altAgl) && altAgl > 0 && Number.isFinite(depression) && depression > 0)) return null;
  // The height over the tangent: 42.5 m at 45 degrees down gives 42.5 m. From 90 degrees on the
  // point is right below, as the tangent would turn negative beyond that.
  const distance = depression >= 90 ? 0 : altAgl / Math.tan((depression * Math.PI) / 180);
  const groundDistanceM = Math.min(distance, maxRangeM);
  return { ...pointAt(lat, lon, yawDeg, groundDistanceM), groundDistanceM };
}

type Cone = { lat: number; lon: number; yawDeg: number; hfovDeg: number; rangeM: number; segments?: number };

export function fovConePolygon({ lat, lon, yawDeg, hfovDeg, rangeM, segments = 12 }: Cone): Polygon | null {
  if (!(rangeM > 0 && hfovDeg > 0)) return null;
  // Fractions are dropped and at least two steps kept, so that the arc has a point in its middle.
  const count = Math.max(2, Math.trunc(segments));
  const arc = Array.from({ length: count + 1 }, (_, index) => {
    // Runs from the left edge to the right one. With 60 degrees and 12 steps that is 13 points, 5
    // degrees apart, from `yawDeg` - 30 to `yawDeg` + 30.
    const point = pointAt(lat, lon, yawDeg - hfovDeg / 2 + (hfovDeg * index) / count, rangeM);
    return [point.lon, point.lat];
  });
  // The drone's place stands first and last, because GeoJSON wants a closed ring, with longitude
  // before latitude.
  return { type: 'Polygon', coordinates: [[[lon, lat], ...arc, [lon, lat]]] };
}

type Flight = { lat: number; lon: number; alt: number; hdg: number; attitude?: Attitude; gimbal?: Attitude };

/** The gimbal turns against the airframe. */
export function cameraGeometry({ lat, lon, alt, hdg, attitude, gimbal }: Flight) {
  const yawDeg = gimbal ? gimbal.yawDeg + hdg : hdg;
  // Without a gimbal the airframe's pitch stands in for the camera's. A pitch of 0 is a known
  // value and doesn't fall through to the usual one.
  const pitchDeg = gimbal?.pitchDeg ?? attitude?.pitchDeg ?? usualPitch;
  const spi = sensorGroundPoint({ lat, lon, altAgl: alt, yawDeg, pitchDeg });
  // `||` also catches a distance of 0, from a camera that looks straight down, for which
  // `fovConePolygon` would return null.
  const rangeM = spi?.groundDistanceM || usualRange;
  return { spi, fovCone: fovConePolygon({ lat, lon, yawDeg, hfovDeg: fieldOfView, rangeM }) };
}

/**
 * Gives up to three features a drone and leaves out those that are null. The map's layers pick
 * theirs by `kind`, so these names must match their filters.
 */
export function buildUasGeoJson(items: readonly UasGeometryItem[]): FeatureCollection<Polygon | Point> {
  const feature = (kind: string, id: number, geometry: Polygon | Point): Feature<Polygon | Point> => ({
    type: 'Feature',
    properties: { kind, id },
    geometry,
  });
  const pointOf = ({ lat, lon }: { lat: number; lon: number }): Point => ({ type: 'Point', coordinates: [lon, lat] });
  return {
    type: 'FeatureCollection',
    features: items.flatMap(({ id, fovCone, spi, home }) => [
      ...(fovCone ? [feature('fov', id, fovCone)] : []),
      ...(spi ? [feature('spi', id, pointOf(spi))] : []),
      ...(home ? [feature('home', id, pointOf(home))] : []),
    ]),
  };
}
