/** A point in decimal degrees on WGS 84. */
export type LatLng = { lat: number; lng: number };
