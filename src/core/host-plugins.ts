/** The operations that the native shells offer, as far as the app calls them. */

export interface KeepAwakePlugin {
  isSupported(): Promise<{ isSupported: boolean }>;
  keepAwake(): Promise<void>;
  allowSleep(): Promise<void>;
}

export type LocationDiagnostics = {
  manufacturer?: string;
  model?: string;
  /** The Android release, such as "14". */
  release?: string;
  sdkInt?: number;
  fine?: boolean;
  coarse?: boolean;
  background?: boolean;
  notifications?: boolean;
  permanentlyDenied?: boolean;
  /** Whether the device's location services are on. */
  servicesEnabled?: boolean;
  gpsProvider?: boolean;
  networkProvider?: boolean;
  /** "ok", or why the phone's location library can't be used. */
  playServices?: string;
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

/** The Android shell's `QuarlArchiveFs`: files of offline maps outside the browser's quota. Bytes travel as base64. */
export interface ArchiveFilesPlugin {
  info(): Promise<{ available: boolean; reason?: string; route?: string; freeBytes?: number; totalBytes?: number }>;
  /** Ends the writes that an earlier run of the page left open. */
  releaseHandles(): Promise<void>;
  list(): Promise<{ files: { name: string; size: number }[] }>;
  delete(file: { name: string }): Promise<{ deleted: boolean }>;
  stat(file: { name: string }): Promise<{ exists: boolean; size: number }>;
  /** `total` is the length of the whole file. */
  read(range: { name: string; position: number; length: number }): Promise<{ data: string; total?: number }>;
  open(file: { name: string }): Promise<{ token?: string | number }>;
  write(run: { token: string | number; position: number; data: string }): Promise<{ written?: number }>;
  /** What was written under the token becomes the file's content. */
  close(file: { token: string | number }): Promise<void>;
  /** Nothing is left of what was written under the token. */
  abort(file: { token: string | number; name: string }): Promise<void>;
}
