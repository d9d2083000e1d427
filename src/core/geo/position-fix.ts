/** A position as every source reports it: browsers, native shells and receivers. */
export type FixCoords = {
  latitude: number;
  longitude: number;
  /** The radius in metres. External receivers know none. */
  accuracy?: number | null;
  /** In metres; from an external receiver the height above the ellipsoid. */
  altitude?: number | null;
  altitudeAccuracy?: number | null;
  /** The course over ground, in degrees from true north. */
  heading?: number | null;
  /** In metres per second. */
  speed?: number | null;
};

/** What an external receiver says of its satellites. */
export type NmeaQuality = {
  quality?: string;
  fixMode?: string;
  hdop?: number | null;
  pdop?: number | null;
  vdop?: number | null;
  satellitesUsed?: number | null;
  satellitesInView?: number | null;
  talker?: string | null;
  mslAltitude?: number | null;
};

/** In the shape of the browser's positions. It is never changed. */
export type PositionFix = {
  coords: FixCoords;
  /** Missing on an estimate from the internet address. */
  timestamp?: number;
  /** Browsers name none. */
  provider?: 'gps' | 'network' | 'passive' | 'fused' | 'external';
  /** Another app made this position up. */
  mock?: boolean;
  /** Whether the time is the satellites' or that of the arrival. */
  timestampSource?: 'gnss' | 'received';
  nmea?: NmeaQuality;
  /** An estimate from the internet address, and who gave it. */
  _approx?: boolean;
  _ipSource?: string;
  /** Counts the points of a background recording. */
  seq?: number;
};
