/** The browser's events that tell how the device is turned. */
import { deviceHeading, type Orientation } from './device-heading';

/** iOS asks the user, and only lets a press ask. */
type AskingEvents = { requestPermission?(): Promise<'granted' | 'denied'> };

/**
 * Reports each reading until the signal is aborted. Call it before anything is awaited, so that it may ask. False when the
 * user refuses.
 */
export async function listenToOrientation(
  takeReading: (reading: DeviceOrientationEvent) => void,
  signal: AbortSignal,
): Promise<boolean> {
  const events = globalThis.DeviceOrientationEvent as (typeof DeviceOrientationEvent & AskingEvents) | undefined;
  if (events?.requestPermission && (await events.requestPermission()) !== 'granted') return false;
  const options = { capture: true, signal };
  window.addEventListener('deviceorientationabsolute', takeReading, options);
  window.addEventListener('deviceorientation', takeReading, options);
  return true;
}

/**
 * Where the device faces, from magnetic north. Null without a magnetometer: such a device counts from wherever it pointed
 * at first.
 */
export function compassHeading(reading: DeviceOrientationEvent): number | null {
  const { webkitCompassHeading }: Orientation = reading;
  const knowsNorth =
    reading.type === 'deviceorientationabsolute' || reading.absolute || Number.isFinite(webkitCompassHeading);
  return knowsNorth ? deviceHeading(reading, screen.orientation?.angle ?? 0) : null;
}
