/** The only module that touches a native shell's bridge. */
import type { Host } from './host';

/** The Android shell's bridge puts its plugins on a global record, by name. */
type ShellBridge = { isNativePlatform?(): boolean; getPlatform?(): string; Plugins?: Record<string, unknown> };

/** The desktop shell names its framework in the user agent. */
export const runsInDesktopShell = (): boolean => /electron/i.test(globalThis.navigator?.userAgent ?? '');

export function detectHost(): Host {
  const bridge = (globalThis as { Capacitor?: ShellBridge }).Capacitor;
  if (bridge?.isNativePlatform?.() && bridge.getPlatform?.() === 'android') {
    const plugins = bridge.Plugins ?? {};
    return {
      kind: 'android',
      keepAwake: plugins.KeepAwake as Host['keepAwake'],
      location: plugins.QuarlLocation as Host['location'],
      geolocation: plugins.Geolocation as Host['geolocation'],
      notices: plugins.QuarlTakMesh as Host['notices'],
      takMesh: plugins.QuarlTakMesh as Host['takMesh'],
      archiveFiles: plugins.QuarlArchiveFs as Host['archiveFiles'],
      files: plugins.Filesystem as Host['files'],
      share: plugins.Share as Host['share'],
      usbSerial: plugins.QuarlUsbSerial as Host['usbSerial'],
      bluetooth: plugins.BleClient as Host['bluetooth'],
      restoreKeys: plugins.QuarlRestoreKey as Host['restoreKeys'],
      browser: plugins.Browser as Host['browser'],
    };
  }
  return { kind: runsInDesktopShell() ? 'desktop' : 'web' };
}
