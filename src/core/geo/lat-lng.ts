/** A point in decimal degrees on WGS 84. */
export type LatLng = { lat: number; lng: number };

/** Anything that `toLatLng` reads: a record, a pair of latitude and longitude. */
export type PointInput = LatLng | { lat: number; lon: number } | readonly [latitude: number, longitude: number];
