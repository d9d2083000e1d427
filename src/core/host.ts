/** What the shell around the page can do. Code asks for an ability, not for the kind of shell. */
import type {
  ArchiveFilesPlugin,
  BluetoothClient,
  BrowserPlugin,
  FilesPlugin,
  GeolocationPlugin,
  KeepAwakePlugin,
  LocationPlugin,
  NoticePlugin,
  RestoreKeyPlugin,
  SharePlugin,
  TakMeshPlugin,
  UsbSerialPlugin,
} from './host-plugins';
import { moduleState } from './module-state';

export type Host = {
  kind: 'android' | 'desktop' | 'web';
  keepAwake?: KeepAwakePlugin;
  location?: LocationPlugin;
  geolocation?: GeolocationPlugin;
  notices?: NoticePlugin;
  takMesh?: TakMeshPlugin;
  archiveFiles?: ArchiveFilesPlugin;
  files?: FilesPlugin;
  share?: SharePlugin;
  usbSerial?: UsbSerialPlugin;
  bluetooth?: BluetoothClient;
  restoreKeys?: RestoreKeyPlugin;
  browser?: BrowserPlugin;
};

const state = moduleState(() => ({ host: { kind: 'web' } as Host }));

export const host = (): Host => state.host;

/** Called once by start-up with what `detectHost` found; a test brings its own host. */
export function setHost(next: Host): void {
  state.host = next;
}
