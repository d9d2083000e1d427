/** Where the sun stands, by a low-precision series that needs no network. Angles are in radians unless named otherwise. */

const degree = Math.PI / 180;
const day = 86_400_000; // ms
/** Of the earth's axis to its orbit. */
export const obliquity = 23.4397 * degree;

const { asin, atan2, cos, sin, tan } = Math;

/** `time` in milliseconds since 1970. */
export const daysSinceJ2000 = (time: number): number => time / day - 0.5 + 2_440_588 - 2_451_545;

export const rightAscension = (l: number, b: number): number =>
  atan2(sin(l) * cos(obliquity) - tan(b) * sin(obliquity), cos(l));

export const eclipticDeclination = (l: number, b: number): number =>
  asin(sin(b) * cos(obliquity) + cos(b) * sin(obliquity) * sin(l));

export const altitudeAngle = (hourAngle: number, latitude: number, declination: number): number =>
  asin(sin(latitude) * sin(declination) + cos(latitude) * cos(declination) * cos(hourAngle));

export const siderealTime = (days: number, westLongitude: number): number =>
  (280.16 + 360.9856235 * days) * degree - westLongitude;

export type SkyPosition = { rightAscension: number; declination: number };

export function sunCoordinates(days: number): SkyPosition {
  const anomaly = (357.5291 + 0.98560028 * days) * degree;
  const centre = (1.9148 * sin(anomaly) + 0.02 * sin(2 * anomaly) + 0.0003 * sin(3 * anomaly)) * degree;
  const longitude = anomaly + centre + 102.9372 * degree + Math.PI;
  return { rightAscension: rightAscension(longitude, 0), declination: eclipticDeclination(longitude, 0) };
}

export type SunPosition = {
  /** Above the horizon. */
  altitudeDeg: number;
  /** Clockwise from north. */
  azimuthDeg: number;
};

/** `time` in milliseconds since 1970, the place in degrees. */
export function sunPosition(time: number, lat: number, lng: number): SunPosition {
  const days = daysSinceJ2000(time);
  const { rightAscension, declination } = sunCoordinates(days);
  const hourAngle = siderealTime(days, -lng * degree) - rightAscension;
  const latitude = lat * degree;
  const fromSouth = atan2(sin(hourAngle), cos(hourAngle) * sin(latitude) - tan(declination) * cos(latitude));
  return {
    altitudeDeg: altitudeAngle(hourAngle, latitude, declination) / degree,
    azimuthDeg: (fromSouth + Math.PI) / degree,
  };
}
