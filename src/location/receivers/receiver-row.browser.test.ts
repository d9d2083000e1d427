import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setHost } from '../../core/host';
import { createSerialPort } from '../../testing/serial-port';
import { addPageActions, bindControls } from '../../ui/page-actions';
import { gps } from '../position/gps-state';
import { quarlExternalGNSS } from './external-gnss';
import { nmeaChecksum } from './nmea-sentences';
import { initExternalGnssHotplug } from './receiver-plugging';
import { toggleExternalGnss } from './receiver-row';
import markup from './receiver-row.html?raw';

addPageActions({ toggleExternalGnss });

const gga = 'GPGGA,120000,4807.038,N,01131.000,E,1,08,0.9,545.4,M,46.9,M,,';
const text = `$${gga}*${nmeaChecksum(gga).toString(16)}\r\n`;
const saved = () => localStorage.getItem('quarl.externalGnss');

const element = (id: string) => document.getElementById(id) as HTMLButtonElement;
const toast = () => document.getElementById('qStatusBanner')?.textContent;

const plug = (event: 'connect' | 'disconnect', port: SerialPort): void => {
  const happening = new Event(event);
  Object.defineProperty(happening, 'target', { value: port });
  navigator.serial.dispatchEvent(happening);
};

/** The page of a browser whose user chooses this port when asked. */
async function openPage(port: SerialPort, granted: SerialPort[] = []): Promise<void> {
  const serial = Object.assign(new EventTarget(), { requestPort: async () => port, getPorts: async () => granted });
  Object.defineProperty(navigator, 'serial', { value: serial, configurable: true });
  await initExternalGnssHotplug();
}

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers();
  document.body.replaceChildren(document.createRange().createContextualFragment(markup));
  bindControls(document);
});

afterEach(async () => {
  await quarlExternalGNSS.disconnect();
  Reflect.deleteProperty(navigator, 'serial');
});

test('a receiver is found at its speed, and connects by itself until the user disconnects it', async () => {
  const { port, unplug } = createSerialPort({ speed: 38_400, text });
  await openPage(port);
  expect(element('extGnssSub').textContent).toBe('Not connected · USB receivers work offline');
  element('extGnssBtn').click();
  await vi.advanceTimersByTimeAsync(3000);
  expect(element('extGnssSub').textContent).toBe('Finding the receiver’s speed · trying 38400 baud…');
  element('extGnssBtn').click(); // changes nothing
  await vi.advanceTimersByTimeAsync(4000);
  // The row is renewed once the browser has seen that it is in view, however long that takes.
  await vi.waitFor(
    () => expect(element('extGnssSub').textContent).toMatch(/^Connected · 8 satellites · fix \ds ago$/),
    { timeout: 10_000 },
  );
  expect(port.open.mock.calls).toEqual([9600, 38_400, 38_400].map((baudRate) => [{ baudRate }]));
  expect(gps.ownPosition?.getLatLng().lat).toBeCloseTo(48.1173, 4);

  unplug();
  plug('disconnect', port);
  await vi.advanceTimersByTimeAsync(100);
  expect(toast()).toBe('GPS receiver unplugged. Plug it back in and it reconnects.');
  expect(gps.ownPosition).toBeNull();
  plug('connect', port);
  await vi.advanceTimersByTimeAsync(100);
  expect(element('extGnssBtn').textContent).toBe('Disconnect');

  element('extGnssBtn').click();
  await vi.advanceTimersByTimeAsync(100);
  plug('connect', port);
  await vi.advanceTimersByTimeAsync(100);
  expect([element('extGnssBtn').textContent, saved()]).toEqual(['Connect', null]);
});

test.each([
  ['is silent', {}, /^No data came from that port/],
  ['sends other data', { text: 'x', noise: 'x' }, /^That port is sending data, but not GPS data/],
])('a port that %s is no receiver', async (_, options, message) => {
  await openPage(createSerialPort(options).port);
  const connecting = toggleExternalGnss();
  await vi.advanceTimersByTimeAsync(16_000);
  expect(await connecting).toMatch(message);
  expect(toast()).toMatch(message);
});

test('a port that another program uses is told to be busy, not silent', async () => {
  const { port } = createSerialPort();
  port.open.mockRejectedValue(new DOMException('Failed to open serial port.', 'NetworkError'));
  await openPage(port);
  expect(await toggleExternalGnss()).toMatch(/^The port is busy/);
});

test('a remembered receiver connects at the start, and what is no record is no receiver', async () => {
  const { port } = createSerialPort({ text });
  localStorage.setItem('quarl.externalGnss', '{oops');
  await openPage(port, [port]);
  expect(quarlExternalGNSS.isActive()).toBe(false);
  localStorage.setItem('quarl.externalGnss', '{"baudRate":4800,"usbVendorId":5446,"usbProductId":424}');
  await openPage(port, [createSerialPort().port, port]);
  expect(quarlExternalGNSS.status().info).toMatchObject({ baudRate: 4800 });
});

test('the desktop shell finds a receiver on any port, unless the user keeps it off', async () => {
  setHost({ kind: 'desktop' });
  const { port } = createSerialPort({ text });
  localStorage.setItem('quarl.externalGnss.off', '1');
  await openPage(port, [port]);
  expect(port.open).not.toHaveBeenCalled();
  localStorage.removeItem('quarl.externalGnss.off');
  const starting = openPage(port, [port]);
  await vi.advanceTimersByTimeAsync(3000);
  await starting;
  expect(quarlExternalGNSS.isActive()).toBe(true);
  expect(saved()).toBe('{"baudRate":9600,"usbVendorId":5446,"usbProductId":424}');
});
