/** All that the device and the app know of locating, for support. It is English, as support reads it. */
import { APP_VERSION } from '../../core/app-version';
import { host } from '../../core/host';
import type { LocationDiagnostics } from '../../core/host-plugins';
import { services } from '../../core/services';
import { wasLaunchRequestMade } from '../../ui/permissions/onboarding';
import { readPermissionRecord } from '../../ui/permissions/permission-record';
import { queryPermissionStates } from '../../ui/permissions/permission-states';
import { quarlExternalGNSS } from '../receivers/external-gnss';
import { fixSourceLabel, isCoarseSource } from './fixes';
import { gps, lastFixAgeMs, staleAge } from './gps-state';
import { locationPluginError, qLocationDiagnostics } from './plugin-diagnostics';
import { permissionFlowLog } from './preflight';

const valueColumn = 12;
const line = (label: string, value: unknown): string => `${label.padEnd(valueColumn)}${value}`;
const seconds = (ms: number): string => `${(ms / 1000).toFixed(1)}s ago`;

export async function buildLocationDiagnosticsReport(): Promise<string> {
  const diagnostics = await qLocationDiagnostics(true);
  const { kind } = host();
  return [
    line('app', APP_VERSION),
    line('platform', kind === 'android' ? 'android (native)' : 'web'),
    line('plugin', describePlugin(diagnostics)),
    ...optional('plugin err', locationPluginError()),
    ...(diagnostics ? describeDevice(diagnostics) : []),
    ...(kind === 'android' ? [] : await describeBrowser()),
    ...(kind === 'desktop' ? describeDesktop() : []),
    ...describeReceiver(),
    line('provider', describeProvider()),
    ...describeGps(),
    '',
    'permission flow',
    ...(permissionFlowLog().length > 0 ? permissionFlowLog() : ['(never ran this session)']).map((step) => `  ${step}`),
    `  disclosure seen  ${readPermissionRecord().disclosureSeen}`,
    `  asked this run   ${wasLaunchRequestMade()}`,
    `  first run        ${Boolean(globalThis._QB_FIRST_RUN)}`,
  ].join('\n');
}

const optional = (label: string, value: string | null | undefined): string[] => (value ? [line(label, value)] : []);

function describePlugin(diagnostics: LocationDiagnostics | null): string {
  if (host().location) return diagnostics ? 'responding' : 'NOT RESPONDING';
  return host().kind === 'android' ? 'NOT REGISTERED' : 'n/a (browser GPS)';
}

function describeDevice(device: LocationDiagnostics): string[] {
  const answered = device.permResultSeen ? 'yes' : 'never';
  return [
    line('device', `${device.manufacturer} ${device.model}`),
    line('android', `${device.release} (API ${device.sdkInt})`),
    line('permission', `fine=${device.fine} coarse=${device.coarse}`),
    line('location on', device.servicesEnabled),
    line('providers', `gps=${device.gpsProvider} network=${device.networkProvider}`),
    line('play svcs', device.playServices),
    line('enable dlg', device.canShowEnableDialog ? 'available' : 'settings screen only'),
    line('ask dialog', device.permLauncherReady === false ? 'NOT REGISTERED — cannot show system prompt' : 'ready'),
    line('os answered', answered + (device.permanentlyDenied ? ' · permanently denied' : '')),
  ];
}

async function describeBrowser(): Promise<string[]> {
  const { location } = await queryPermissionStates();
  return [
    line('secure ctx', globalThis.isSecureContext),
    line('geolocation', Boolean(navigator.geolocation)),
    line('permission', location),
  ];
}

function describeDesktop(): string[] {
  const [keyed, open] = [services.ipLocation, services.openIpLocation].map((url) => new URL(url).hostname);
  const [first, ...others] = [
    'a computer has no built-in GPS. Plug in a USB',
    'GPS receiver and use Settings ▸ GPS receiver ▸',
    'Connect — it works fully offline. Without one,',
    'location is a city-level IP estimate (~25 km)',
    `from ${services.ipLocationToken ? `${keyed}, then ${open}` : open}`,
  ];
  return [line('shell', 'desktop'), line('note', first), ...others.map((text) => line('', text))];
}

function describeReceiver(): string[] {
  const serial = host().usbSerial ? 'native USB' : 'serial' in navigator ? 'Web Serial' : 'unavailable';
  const { state, info, ageMs, nmea, error } = quarlExternalGNSS.status();
  if (!quarlExternalGNSS.isActive() && !error) return [line('serial', serial), line('receiver', 'not connected')];
  const link = [state, info?.label, info?.baudRate && `${info.baudRate} baud`];
  const fix = [
    ageMs !== null && seconds(ageMs),
    nmea?.satellitesUsed != null && `${nmea.satellitesUsed} sats`,
    nmea?.hdop != null && `hdop ${nmea.hdop}`,
  ];
  return [
    line('serial', serial),
    line('receiver', link.filter(Boolean).join(' · ')),
    ...optional('rcv fix', fix.filter(Boolean).join(' · ')),
    ...optional('rcv error', error),
  ];
}

function describeProvider(): string {
  if (quarlExternalGNSS.isActive()) return 'external GPS receiver';
  if (host().location) return 'QuarlLocation (Android location providers)';
  if (host().geolocation) return 'the shell’s geolocation plugin';
  return navigator.geolocation ? 'browser geolocation' : 'unavailable';
}

function describeGps(): string[] {
  const age = lastFixAgeMs();
  const source = gps.estimate ? 'ip' : gps.fixSource;
  const isStale = age !== null && age > staleAge;
  const rejected = Object.entries(gps.rejected).map(([reason, count]) => `${reason}×${count}`);
  const hasSource = age !== null || gps.estimate !== null;
  const warning = isCoarseSource(source) ? ' — needs network, will not work in terrain' : '';
  return [
    line('gps state', `${gps.gpsMode} · ${gps.ownPosition ? 'fix acquired' : 'no fix yet'}`),
    line('last fix', age === null ? 'never' : seconds(age) + (isStale ? ' — STALE, feed has stopped delivering' : '')),
    ...optional('fix source', hasSource ? `${source} [${fixSourceLabel(source)}]${warning}` : null),
    ...optional('MOCK', gps.isMockSeen ? 'positions have come from a MOCK provider this session' : null),
    ...optional('rejected', rejected.join(' ')),
    ...optional('last error', gps.lastError),
  ];
}
