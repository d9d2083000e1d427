/** Asks the device for one permission. */
import { host } from '../../core/host';
import type { LocationPlugin, PermissionAnswer } from '../../core/host-plugins';
import { moduleState } from '../../core/module-state';
import { wait } from '../../core/timing';
import {
  hasLocation,
  isNativeApp,
  notificationAccess,
  type PermissionAccess,
  type PermissionId,
} from './permission-states';

const state = moduleState(() => ({ nativeRequest: undefined as Promise<PermissionAnswer> | undefined }));

export const isNativeLocationRequestPending = (): boolean => state.nativeRequest !== undefined;

/** Everybody who asks while the system's dialog is open gets the same answer. */
export function requestNativeLocationPermission(): Promise<PermissionAnswer> {
  state.nativeRequest ??= askForNativeLocation().finally(() => {
    state.nativeRequest = undefined;
  });
  return state.nativeRequest;
}

async function askForNativeLocation(): Promise<PermissionAnswer> {
  const { location } = host();
  if (location?.requestLocationPermissionOs) return location.requestLocationPermissionOs();
  if (location?.requestLocationPermission) return location.requestLocationPermission();
  throw new Error('Location plugin unavailable');
}

/** Resolves to the state after the request; it never rejects. */
export function requestPermission(id: PermissionId): Promise<PermissionAccess> {
  switch (id) {
    case 'location':
    case 'precise':
      return isNativeApp() && host().location ? requestNativeLocation(id) : requestBrowserLocation();
    case 'background':
      return requestBackgroundLocation();
    case 'camera':
      return requestMediaStream({ video: true });
    case 'microphone':
      return requestMediaStream({ audio: true });
    case 'notifications':
      return requestNotifications();
    default:
      return Promise.resolve('unknown');
  }
}

async function requestNativeLocation(id: 'location' | 'precise'): Promise<PermissionAccess> {
  try {
    await requestNativeLocationPermission();
    const diagnostics = await host().location?.diagnostics();
    if (id === 'precise') return diagnostics?.fine ? 'granted' : 'prompt';
    return diagnostics && hasLocation(diagnostics) ? 'granted' : 'denied';
  } catch {
    return 'denied';
  }
}

function requestBrowserLocation(): Promise<PermissionAccess> {
  const { geolocation } = navigator;
  if (!geolocation) return Promise.resolve('unsupported');
  return new Promise((resolve) => {
    geolocation.getCurrentPosition(
      () => resolve('granted'),
      (error) => resolve(error.code === 1 ? 'denied' : 'prompt'), // 1: the user or a rule refused
      { enableHighAccuracy: false, timeout: 15_000, maximumAge: 600_000 },
    );
  });
}

async function requestBackgroundLocation(): Promise<PermissionAccess> {
  const { location } = host();
  try {
    if (location?.requestBackgroundLocation)
      return await askForBackground(location, location.requestBackgroundLocation);
  } catch {
    // The settings screen offers the same choice.
  }
  try {
    await openLocationSettings();
  } catch {
    // The row keeps its button.
  }
  return 'prompt';
}

async function askForBackground(
  location: LocationPlugin,
  request: NonNullable<LocationPlugin['requestBackgroundLocation']>,
): Promise<PermissionAccess> {
  if (!hasLocation(await location.diagnostics())) {
    await requestNativeLocationPermission(); // Android gives the background only to apps that have the foreground
    if (!hasLocation(await location.diagnostics())) return 'prompt';
  }
  const answer = await request.call(location);
  if (answer.granted) return 'granted';
  if (answer.needsForeground) return 'prompt';
  return (await location.diagnostics()).background ? 'granted' : 'prompt';
}

export async function openAppSettings(): Promise<void> {
  const { location } = host();
  if (!location?.openAppSettings) throw new Error('App settings unavailable');
  await location.openAppSettings();
}

export async function openLocationSettings(): Promise<void> {
  const { location } = host();
  if (location?.openLocationPermissionSettings) await location.openLocationPermissionSettings();
  else await openAppSettings();
}

/** A browser asks when a stream is opened; it is closed at once. */
async function requestMediaStream(kind: MediaStreamConstraints): Promise<PermissionAccess> {
  try {
    const stream = await navigator.mediaDevices.getUserMedia(kind);
    for (const track of stream.getTracks()) track.stop();
    return 'granted';
  } catch (error) {
    const { name } = error as Error;
    if (name === 'NotAllowedError' || name === 'SecurityError') return 'denied';
    return name === 'NotFoundError' || name === 'OverconstrainedError' ? 'unsupported' : 'unknown';
  }
}

async function requestNotifications(): Promise<PermissionAccess> {
  const { location } = host();
  try {
    if (isNativeApp() && location?.requestNotificationPermission) {
      return (await location.requestNotificationPermission()).granted ? 'granted' : 'denied';
    }
    return notificationAccess(await globalThis.Notification?.requestPermission?.());
  } catch {
    return 'unknown';
  }
}

/** A system dialog sends the page to the background; its outcome can be read when the page is back. */
export async function waitUntilVisible(longest = 1800): Promise<void> {
  if (document.visibilityState !== 'visible') {
    const end = new AbortController();
    const visible = new Promise<void>((resolve) => {
      const check = () => document.visibilityState === 'visible' && resolve();
      document.addEventListener('visibilitychange', check, { signal: end.signal });
    });
    await Promise.race([visible, wait(longest)]);
    end.abort();
  }
  await wait(50);
}
