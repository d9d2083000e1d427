/** Where the sun stands, by a low-precision series that needs no network. Angles are in radians unless named otherwise. */

const degree = Math.PI / 180;
const day = 86_400_000; // ms
/** Of the earth's axis to its orbit. */
export const obliquity = 23.4397 * degree;

const { acos, asin, atan2, cos, sin, tan } = Math;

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

function sunOnEcliptic(days: number): { anomaly: number; longitude: number } {
  const anomaly = (357.5291 + 0.98560028 * days) * degree;
  const centre = (1.9148 * sin(anomaly) + 0.02 * sin(2 * anomaly) + 0.0003 * sin(3 * anomaly)) * degree;
  return { anomaly, longitude: anomaly + centre + 102.9372 * degree + Math.PI };
}

export function sunCoordinates(days: number): SkyPosition {
  const { longitude } = sunOnEcliptic(days);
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

/** Null where the sun doesn't reach that altitude. */
export type SunTimes = {
  sunrise: Date | null;
  sunset: Date | null;
  /** The beginning and end of civil twilight. */
  dawn: Date | null;
  dusk: Date | null;
  solarNoon: Date;
};

/** Of the solar day whose noon is nearest to the date. The place is in degrees. */
export function sunTimes(lat: number, lng: number, date: Date | number = Date.now()): SunTimes {
  const west = -lng / 360;
  const cycle = Math.round(daysSinceJ2000(Number(date)) - 0.0009 - west);
  const { anomaly, longitude } = sunOnEcliptic(0.0009 + west + cycle);
  const declination = eclipticDeclination(longitude, 0);
  const transitAt = (turn: number): number =>
    0.0009 + west + turn + cycle + 0.0053 * sin(anomaly) - 0.0069 * sin(2 * longitude);
  const toDate = (days: number): Date => new Date((days + 0.5 - 2_440_588 + 2_451_545) * day);
  const noon = transitAt(0);

  const passes = (altitude: number): [rising: Date | null, setting: Date | null] => {
    const latitude = lat * degree;
    const hourAngle = acos(
      (sin(altitude * degree) - sin(latitude) * sin(declination)) / (cos(latitude) * cos(declination)),
    );
    if (Number.isNaN(hourAngle)) return [null, null];
    const setting = transitAt(hourAngle / (2 * Math.PI));
    return [toDate(2 * noon - setting), toDate(setting)];
  };
  const [sunrise, sunset] = passes(-0.833); // refraction, and the sun's upper edge
  const [dawn, dusk] = passes(-6);
  return { sunrise, sunset, dawn, dusk, solarNoon: toDate(noon) };
}
