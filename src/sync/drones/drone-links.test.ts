import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { common, MavLinkProtocolV2 } from 'node-mavlink';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';
import { setHost } from '../../core/host';
import type { UsbSerialPlugin } from '../../core/host-plugins';
import { appTopicBus } from '../../map/drawing/topic-bus';
import { fakeRelay } from '../../testing/fake-relay';
import { createSerialPort } from '../../testing/serial-port';
import { getDroneSerialInfo } from '../links/link-hooks';
import { getSessionCode, getSyncStatus, joinTeamSession, leaveTeamSession } from '../session/team-session';
import { connectDroneSerial, connectDroneWebSocket, disconnectDroneLinks } from './drone-links';
import { listDrones } from './drone-table';

const position = Object.assign(new common.GlobalPositionInt(), { lat: 465_000_000, lon: 80_000_000, hdg: 9000 });
const frame = (): Uint8Array => new Uint8Array(new MavLinkProtocolV2(7, 1).serialize(position, 3));
const bad = (): Uint8Array => frame().map((byte, at, all) => (at === all.length - 1 ? byte ^ 1 : byte));

let bridge: WebSocketServer;
let url = '';
beforeEach(async () => {
  bridge = new WebSocketServer({ port: 0 });
  await once(bridge, 'listening');
  url = `ws://localhost:${(bridge.address() as AddressInfo).port}`;
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => {
  disconnectDroneLinks();
  for (const client of bridge.clients) client.terminate();
  bridge.close();
});

/** In a page nobody has to listen for errors. */
function useRealSockets(): void {
  class PageSocket extends WebSocket {
    constructor(address: string) {
      super(address);
      this.on('error', () => {});
    }
  }
  vi.stubGlobal('WebSocket', PageSocket);
}

async function joinTeam(): Promise<void> {
  const relay = fakeRelay();
  const joining = joinTeamSession({ name: 'Ana', code: 'TEAM', transport: 'lan', bridgeUrl: 'relay:8080' });
  await vi.waitFor(() => relay.accept());
  await joining;
}

test('a bridge takes the place of the session once it answers, and nothing of its drones outlives it', async () => {
  await joinTeam();
  useRealSockets();
  await expect(connectDroneWebSocket('ws://localhost:1')).rejects.toThrow('Drone WebSocket error');
  expect(getSessionCode()).toBe('TEAM');
  const shown = vi.fn();
  appTopicBus.subscribe('uas.geometry', shown);
  await connectDroneWebSocket(url);
  expect(getSyncStatus()).toMatchObject({ connected: true, transport: 'mavlink', code: null });
  const [client] = bridge.clients;
  client.send(frame());
  client.send('{"mavpackettype":"GLOBAL_POSITION_INT","sysid":9,"lat":470000000,"lon":80000000}');
  await vi.waitFor(() => expect(listDrones().map(({ id }) => id)).toEqual([7, 9]));
  client.close();
  await vi.waitFor(() => expect(getSyncStatus().connected).toBe(false));
  expect([listDrones(), shown.mock.lastCall?.[0]]).toEqual([[], []]);
});

test('who joins a team leaves the bridge', async () => {
  useRealSockets();
  await connectDroneWebSocket(url);
  await joinTeam();
  expect(getSyncStatus()).toMatchObject({ transport: 'lan', code: 'TEAM' });
  await vi.waitFor(() => expect(bridge.clients.size).toBe(0));
  await leaveTeamSession();
});

test('a cable stands beside the session, believes no damaged message, and ends when it is pulled', async () => {
  await joinTeam();
  const device = createSerialPort();
  vi.stubGlobal('navigator', { serial: { requestPort: async () => device.port } });
  expect(await connectDroneSerial(57_600)).toMatchObject({ baudRate: 57_600, mode: 'manual' });
  device.send(bad());
  device.send(frame());
  await vi.waitFor(() => expect(listDrones()).toMatchObject([{ id: 7, lat: 46.5, hdg: 90 }]));
  expect(getSyncStatus()).toMatchObject({ transport: 'lan', code: 'TEAM' });
  device.unplug();
  await vi.waitFor(() => expect([getDroneSerialInfo(), listDrones()]).toEqual([null, []]));
  await leaveTeamSession();
});

test('the Android app finds the speed by itself; browsers say that they cannot', async () => {
  await expect(connectDroneSerial('auto')).rejects.toThrow('Desktop browsers require choosing');
  vi.useFakeTimers();
  let hear = (_event: { data: string }): void => {};
  const plugin: UsbSerialPlugin = {
    addListener: (async (event, listener) => {
      if (event === 'data') hear = listener as typeof hear;
      return { remove: async () => {} };
    }) as UsbSerialPlugin['addListener'],
    listDevices: async () => ({ devices: [{ deviceId: 1 }] }),
    open: async ({ baudRate }) => {
      hear({ data: btoa(String.fromCharCode(...(baudRate === 230_400 ? frame() : bad()))) });
      return {};
    },
    write: async () => {},
    close: async () => {},
  };
  setHost({ kind: 'android', usbSerial: plugin });
  const connecting = connectDroneSerial('auto');
  await vi.advanceTimersByTimeAsync(6000);
  expect(await connecting).toMatchObject({ baudRate: 230_400, mode: 'auto' });
  expect(listDrones()).toHaveLength(1);
  vi.useRealTimers();
});
