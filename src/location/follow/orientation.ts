/** The browser's events that tell how the device is turned. */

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

export const isAbsoluteEvent = ({ type }: Event): boolean => type === 'deviceorientationabsolute';
