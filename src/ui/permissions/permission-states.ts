/** The permissions that the app can use, why it wants them, and what the device says about them now. */
import { host } from '../../core/host';
import type { LocationDiagnostics } from '../../core/host-plugins';
import { translateOnRead } from '../../core/i18n/translation';

export type PermissionId = 'location' | 'precise' | 'background' | 'camera' | 'microphone' | 'notifications';
export type PermissionAccess = 'granted' | 'denied' | 'prompt' | 'unsupported' | 'unknown';
export type PermissionStates = Partial<Record<PermissionId, PermissionAccess>>;
export type PermissionItem = { id: PermissionId; icon: string; nativeOnly?: boolean };

/** In the order of display. */
const permissionItems: PermissionItem[] = [
  { id: 'location', icon: 'perm_geo' },
  { id: 'precise', icon: 'perm_geo', nativeOnly: true },
  { id: 'background', icon: 'perm_geo', nativeOnly: true },
  { id: 'camera', icon: 'perm_camera' },
  { id: 'microphone', icon: 'perm_mic' },
  { id: 'notifications', icon: 'perm_notify' },
];

export const permissionLabels: Record<PermissionId, string> = translateOnRead({
  location: 'Location',
  precise: 'Precise location',
  background: 'Allow all the time',
  camera: 'Camera',
  microphone: 'Microphone',
  notifications: 'Notifications',
});

export const permissionReasons: Record<PermissionId, string> = translateOnRead({
  location: 'Shows where you are, records tracks, and follows routes.',
  precise: 'Uses the GPS chip. Approximate location needs cell service; precise works offline.',
  background:
    'Mapping + SAR: keeps GPS / tracks / field presence with the screen off or app closed — same option ATAK-class field tools offer.',
  camera: 'Scans QR codes to import a shared map.',
  microphone: 'Records voice notes in Team Sync chat.',
  notifications: 'Alerts for track recording, downloads, and Team Sync messages.',
});

export const isNativeApp = (): boolean => host().kind === 'android';

/** A browser has no setting for the native permissions. */
export const listPermissions = (): PermissionItem[] =>
  permissionItems.filter(({ nativeOnly }) => !nativeOnly || isNativeApp());

export const hasLocation = (diagnostics: LocationDiagnostics): boolean =>
  Boolean(diagnostics.fine || diagnostics.coarse);

export async function queryPermissionStates(): Promise<PermissionStates> {
  const { location } = host();
  const native = isNativeApp() && location ? await queryNativeStates(() => location.diagnostics()) : undefined;
  return {
    location: native ? undefined : await queryBrowserPermission('geolocation'),
    camera: await queryBrowserPermission('camera'),
    microphone: await queryBrowserPermission('microphone'),
    notifications: notificationAccess(globalThis.Notification?.permission),
    ...native,
  };
}

async function queryNativeStates(readDiagnostics: () => Promise<LocationDiagnostics>): Promise<PermissionStates> {
  try {
    const diagnostics = await readDiagnostics();
    const { fine, background, notifications, permanentlyDenied } = diagnostics;
    const location = hasLocation(diagnostics);
    const refused = permanentlyDenied ? 'denied' : 'prompt';
    return {
      location: location ? 'granted' : refused,
      precise: fine ? 'granted' : location ? 'prompt' : refused,
      background: background ? 'granted' : 'prompt',
      ...(typeof notifications === 'boolean' && { notifications: notifications ? 'granted' : 'prompt' }),
    };
  } catch {
    return { location: 'unknown', precise: 'unknown', background: 'unknown' }; // and the rows say so
  }
}

async function queryBrowserPermission(name: 'geolocation' | 'camera' | 'microphone'): Promise<PermissionAccess> {
  try {
    return (await navigator.permissions.query({ name })).state;
  } catch {
    return 'unknown'; // some browsers can't be asked
  }
}

export function notificationAccess(answer: NotificationPermission | undefined): PermissionAccess {
  if (answer === undefined) return 'unsupported';
  return answer === 'default' ? 'prompt' : answer;
}
