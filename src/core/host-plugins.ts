/** The operations that the native shells offer, as far as the app calls them. */

export interface KeepAwakePlugin {
  isSupported(): Promise<{ isSupported: boolean }>;
  keepAwake(): Promise<void>;
  allowSleep(): Promise<void>;
}

export type LocationDiagnostics = {
  fine?: boolean;
  coarse?: boolean;
  background?: boolean;
  notifications?: boolean;
  permanentlyDenied?: boolean;
};

export type PermissionAnswer = { granted?: boolean; permanentlyDenied?: boolean };

/** The Android shell's `QuarlLocation`. Older shells lack the optional operations. */
export interface LocationPlugin {
  diagnostics(): Promise<LocationDiagnostics>;
  requestLocationPermissionOs?(): Promise<PermissionAnswer>;
  requestLocationPermission?(): Promise<PermissionAnswer>;
  requestBackgroundLocation?(): Promise<{ granted?: boolean; needsForeground?: boolean }>;
  openLocationPermissionSettings?(): Promise<void>;
  openAppSettings?(): Promise<void>;
  requestNotificationPermission?(): Promise<{ granted?: boolean }>;
}

/** The part of `QuarlTakMesh` that shows an Android notification. */
export interface NoticePlugin {
  showNotification(notice: { title: string; text: string; key: string }): Promise<void>;
}
