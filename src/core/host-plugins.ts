/** The operations that the native shells offer, as far as the app calls them. */
import type { PositionFix } from './geo/position-fix';

/** Ends what a plugin reports. */
export type PluginListener = { remove(): Promise<void> };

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
  /** Whether the system has a dialog that turns location on. Else there is only its settings screen. */
  canShowEnableDialog?: boolean;
  /** False when the system's permission dialog can't be shown. */
  permLauncherReady?: boolean;
  /** Whether the system has ever answered a request. */
  permResultSeen?: boolean;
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
  /** `method` is "settings" when it could only open the settings screen. */
  enableLocationServices?(): Promise<{ enabled?: boolean; method?: string }>;
  /** Listens to satellites and network for so long. */
  probe?(options: { timeoutMs: number }): Promise<LocationProbe>;

  addListener(event: 'location' | 'trackPoint', listener: (fix: PositionFix) => void): Promise<PluginListener>;
  addListener(event: 'providerChange', listener: (change: { enabled?: boolean }) => void): Promise<PluginListener>;
  /** The stop button of the recording's notification. */
  addListener(event: 'trackStopRequested', listener: () => void): Promise<PluginListener>;
  startUpdates(options: { minTimeMs: number; minDistanceM: number }): Promise<void>;
  stopUpdates(): Promise<void>;
  /** Fails when there is none of that age, which is in milliseconds. */
  getLastKnown(options: { maximumAge: number }): Promise<PositionFix>;

  // A recording that goes on while the page sleeps. `points` are those that weren't reported yet.
  startBackgroundTracking?(options: { intervalMs: number }): Promise<void>;
  stopBackgroundTracking?(): Promise<{ points?: PositionFix[] }>;
  drainTrackPoints?(): Promise<{ points?: PositionFix[]; running?: boolean }>;
  backgroundLocationStatus?(): Promise<BackgroundLocationStatus>;
}

export type LocationProbe = {
  satellitesVisible?: number;
  satellitesUsedInFix?: number;
  live?: { gps?: unknown; network?: unknown };
  cached?: { gps?: unknown; network?: unknown; passive?: unknown };
};

export type BackgroundLocationStatus = {
  needed?: boolean;
  granted?: boolean;
  foregroundGranted?: boolean;
  /** What this Android calls the choice. */
  optionLabel?: string;
  /** Whether the request opens a settings screen. */
  settingsRedirect?: boolean;
};

/** The Android shell's general location plugin, for shells without `QuarlLocation`. */
export interface GeolocationPlugin {
  watchPosition(
    options: PositionOptions,
    listener: (fix: PositionFix | null, error?: unknown) => void,
  ): Promise<string>;
  clearWatch(watch: { id: string }): Promise<void>;
  getCurrentPosition(options: PositionOptions): Promise<PositionFix>;
}

/** The part of `QuarlTakMesh` that shows an Android notification. */
export interface NoticePlugin {
  showNotification(notice: { title: string; text: string; key: string }): Promise<void>;
}

/** Where this device is on the local TAK network. `tcp`: others can send to it alone, on `tcpPort`. */
export type LocalTakInfo = {
  address?: string;
  tcp?: boolean;
  tcpPort?: number;
  /** False when it can send, and another app on the device hears. */
  receiving?: boolean;
};

/** What came from the network, in base64, and the address that it came from. */
export type TakFrame = { data: string; channel?: string; from?: string };
export type TakNetworkStatus = { state?: string; message?: string; info?: LocalTakInfo };

/** What the device tells of the team while the app is in the background. With `keepAlive` Android lets it run there. */
export type TakPresence = { detail: string; selfUid: string; peers: string[]; keepAlive: boolean };

/**
 * The part of `QuarlTakMesh` that joins the network of nearby TAK devices. The desktop shell offers the same as addresses
 * of the page: POST `/__takmesh/start`, `stop`, `send`, `tcp` and `presence`, and the events of `/__takmesh/events`.
 *
 * At all its addresses, `/__…`, that shell refuses a POST without `Content-Type: application/json`, since the pages of
 * other sites can send such a one here.
 */
export interface TakMeshPlugin {
  addListener(event: 'frame', listener: (frame: TakFrame) => void): Promise<PluginListener>;
  addListener(event: 'status', listener: (status: TakNetworkStatus) => void): Promise<PluginListener>;
  start(): Promise<LocalTakInfo>;
  stop(): Promise<void>;
  send(message: { channel: 'sa' | 'chat'; text: string }): Promise<void>;
  /** To one device. */
  sendTcp(message: { host: string; port: number; text: string }): Promise<void>;
  presence(presence: TakPresence): Promise<void>;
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

export type FolderEntry = { name: string; type?: string; size?: number /** In milliseconds. */; mtime?: number };
/** `DATA` is the app's private folder. */
type ShellPath = { directory: 'EXTERNAL' | 'CACHE' | 'DATA'; path: string };

/** The Android shell's file system. `data` is base64. */
export interface FilesPlugin {
  mkdir(folder: ShellPath & { recursive: boolean }): Promise<void>;
  readdir(folder: ShellPath): Promise<{ files: FolderEntry[] }>;
  readFile(file: ShellPath): Promise<{ data: string }>;
  writeFile(file: ShellPath & { data: string }): Promise<{ uri: string }>;
  appendFile(file: ShellPath & { data: string }): Promise<void>;
  deleteFile(file: ShellPath): Promise<void>;
}

/** The Android shell's share sheet. It fails also when the user dismisses it. */
export interface SharePlugin {
  share(file: { title: string; text: string; url: string; dialogTitle: string }): Promise<unknown>;
}

/** The Android shell's `QuarlUsbSerial`, which serves one port at a time. */
export interface UsbSerialPlugin {
  /** `data` is base64. */
  addListener(event: 'data', listener: (event: { data: string }) => void): Promise<PluginListener>;
  addListener(event: 'error', listener: (event: { message?: string }) => void): Promise<PluginListener>;
  listDevices(): Promise<{ devices?: UsbSerialDevice[] }>;
  open(port: { baudRate: number; deviceId?: number; portIndex?: number }): Promise<Partial<UsbSerialDevice>>;
  /** `data` is base64. */
  write(bytes: { data: string }): Promise<void>;
  close(): Promise<void>;
}

export type UsbSerialDevice = {
  deviceId: number;
  vendorId?: number;
  productId?: number;
  deviceName?: string;
  productName?: string;
  portCount?: number;
};

/** The Android shell's client for Bluetooth Low Energy. */
export interface BluetoothClient {
  initialize(options: { androidNeverForLocation: boolean }): Promise<void>;
  /** Asks the user to choose one. */
  requestDevice(options: {
    services?: string[];
    optionalServices?: string[];
  }): Promise<{ deviceId: string; name?: string }>;
  connect(deviceId: string, onDisconnect: () => void): Promise<void>;
  startNotifications(
    deviceId: string,
    service: string,
    characteristic: string,
    listener: (value: DataView<ArrayBuffer>) => void,
  ): Promise<void>;
  stopNotifications(deviceId: string, service: string, characteristic: string): Promise<void>;
  read(deviceId: string, service: string, characteristic: string): Promise<DataView<ArrayBuffer>>;
  write(deviceId: string, service: string, characteristic: string, value: DataView<ArrayBuffer>): Promise<void>;
  disconnect(deviceId: string): Promise<void>;
}

/** `responseJson` is the credential of a key that was made or found. */
export type RestoreKeyAnswer = { status: string; responseJson?: string };

/** The Android shell's `QuarlRestoreKey`, which keeps a key in the device's credential store. */
export interface RestoreKeyPlugin {
  create(request: { requestJson: string }): Promise<RestoreKeyAnswer>;
  find(request: { requestJson: string }): Promise<RestoreKeyAnswer>;
  clear(): Promise<void>;
}

/** The Android shell's browser inside the app. */
export interface BrowserPlugin {
  open(page: { url: string; presentationStyle: 'popover' }): Promise<void>;
  close(): Promise<void>;
  addListener(event: 'browserFinished', listener: () => void): Promise<PluginListener>;
}
