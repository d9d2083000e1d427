declare module 'magvar' {
  /** Degrees, east positive; now and at sea level unless told otherwise. */
  export function magvar(latitude: number, longitude: number, altitudeKm?: number, when?: number | Date): number;
}
