import { spawn } from 'node:child_process';
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { create, toBinary } from '@bufbuild/protobuf';
import { Mesh, Portnums } from '@meshtastic/protobufs';
import { expect, type Page, test } from '@playwright/test';
import { common, MavLinkProtocolV2 } from 'node-mavlink';
import { WebSocket, WebSocketServer } from 'ws';
import { waitForMap } from './steps';

test.use({
  viewport: { width: 390, height: 844 },
  permissions: ['geolocation'],
  geolocation: { latitude: 39.8283, longitude: -98.5795 },
});

async function openSection(page: Page, name: string) {
  await page.addInitScript(() => localStorage.setItem('quarlith_perm_state_v2', '{"disclosureSeen":true}'));
  await page.goto('/');
  await waitForMap(page);
  await page.locator('#btnMenu').click();
  await page.locator('#drawer').getByRole('button', { name: 'Team Sync' }).click();
  const panel = page.getByRole('dialog', { name: 'Team Sync' });
  await panel.getByLabel('Name').fill('Ana');
  await panel.locator('summary', { hasText: name }).click();
  return panel;
}

test('over a TAK server others see the user, and a person whom a detector finds is kept', async ({ page }) => {
  const relay = spawn(process.execPath, ['tools/relay.mjs', '0']);
  const [output] = await once(relay.stdout, 'data');
  const address = `localhost:${String(output).match(/port (\d+)/)?.[1]}`;
  const other = new WebSocket(`ws://${address}`);
  const heard: string[] = [];
  other.on('message', (data) => heard.push(String(data)));

  const panel = await openSection(page, 'TAK server');
  await panel.getByRole('button', { name: 'Connect TAK Server' }).click();
  await expect(page.getByRole('alert')).toContainText('Enter your TAK server’s relay address');
  expect(heard).toEqual([]);
  await panel.getByLabel('Relay address').fill(address);
  await panel.getByRole('button', { name: 'Connect TAK Server' }).click();
  await expect(panel).toContainText(`Connected to your TAK server at ws://${address}`);
  await expect.poll(() => heard.join()).toMatch(/lat="39.82\d+" lon="-98.57\d+".*callsign="Ana"/);

  const now = new Date().toISOString();
  const later = new Date(Date.now() + 3_600_000).toISOString();
  const report = (uid: string, type: string, callsign: string, lat = 39.83, remarks = '') =>
    other.send(`<event version="2.0" uid="${uid}" type="${type}" how="m-g" time="${now}" start="${now}" stale="${later}">
      <point lat="${lat}" lon="-98.5795" hae="0" ce="1" le="1"/>
      <detail><contact callsign="${callsign}"/><remarks>${remarks}</remarks></detail></event>`);
  report('ANDROID-1', 'a-f-G-U-C', 'Tom');
  report('ANDROID-1-9-1-1', 'b-a-o-tbl', 'Tom-Alert');
  await page.getByRole('button', { name: 'Emergency call: Tom-Alert' }).click();
  await page.evaluate('openTeamChatPanel()');
  await expect(page.locator('#chatOnlineCount')).toHaveText('1 connected');
  await page.evaluate('closeTeamChatPanel(); openTeamSyncPanel()');

  report('soRD-1', 'a-u-G', 'Thermal hit', 39.8283, 'Conf: 91%');
  await expect(page.getByRole('alert')).toContainText('Detection HIGH: Thermal hit (91%)');
  await panel.getByRole('button', { name: 'Back' }).click();
  await page.getByTitle('Thermal hit').click();
  await page.getByRole('button', { name: 'Accept' }).click();
  await expect.poll(() => heard.join()).toContain('uid=soRD-1 verdict=accepted by=Ana');
  relay.kill();
  await expect(page.getByRole('alert')).toContainText('The TAK server is out of reach.');
  await page.reload();
  await page.getByTitle('Thermal hit').click();
  await expect(page.getByText('Accepted by Ana')).toBeVisible();
});

/** A mesh radio on the cable. It answers the request for what it knows; `radioSays` lets it speak, `unplugRadio` ends it. */
function plugInRadio(): void {
  let controller: ReadableStreamDefaultController<Uint8Array>;
  const say = (bytes: number[]): void =>
    controller.enqueue(new Uint8Array([0x94, 0xc3, bytes.length >> 8, bytes.length & 255, ...bytes]));
  const written: number[][] = [];
  const port = {
    readable: null as ReadableStream | null,
    writable: null as WritableStream | null,
    getInfo: () => ({ usbVendorId: 0x303a, usbProductId: 0x1001 }),
    async open() {
      port.readable = new ReadableStream({
        start(opened) {
          controller = opened;
        },
      });
      port.writable = new WritableStream({
        write(bytes: Uint8Array) {
          written.push([...bytes]);
          if (bytes[4] === 0x18) say([0x38, ...bytes.subarray(5)]); // it's done, with the number of the request
        },
      });
    },
    close: async () => {},
  };
  Object.defineProperty(navigator, 'serial', {
    value: { requestPort: async () => port, getPorts: async () => [], addEventListener() {} },
  });
  const unplug = (): void => {
    port.readable = null;
    controller.error(new DOMException('The device has been lost.', 'NetworkError'));
  };
  Object.assign(globalThis, { radioSays: say, radioHeard: written, unplugRadio: unplug });
}

test('a radio on the cable shows its name and whom it hears, and carries the chat', async ({ page }) => {
  await page.addInitScript(plugInRadio);
  const panel = await openSection(page, 'Meshtastic radio');
  await panel.getByRole('button', { name: 'USB' }).click();
  const section = panel.locator('#syncRadioSection');
  await expect(section).toContainText('Connected to the radio (USB 303a:1001)');

  type Message = NonNullable<Parameters<typeof create<typeof Mesh.FromRadioSchema>>[1]>['payloadVariant'];
  const say = (payloadVariant: Message) =>
    page.evaluate(
      (bytes) => (globalThis as unknown as { radioSays(bytes: number[]): void }).radioSays(bytes),
      [...toBinary(Mesh.FromRadioSchema, create(Mesh.FromRadioSchema, { payloadVariant }))],
    );
  const hear = (portnum: Portnums.PortNum, payload: Uint8Array) =>
    say({
      case: 'packet',
      value: { from: 9, to: 0xffffffff, id: 1, payloadVariant: { case: 'decoded', value: { portnum, payload } } },
    });
  await say({ case: 'myInfo', value: { myNodeNum: 5 } });
  await say({ case: 'nodeInfo', value: { num: 5, user: { longName: 'Base' } } });
  await say({ case: 'nodeInfo', value: { num: 9, user: { longName: 'Bo' } } });
  const position = create(Mesh.PositionSchema, { latitudeI: 398283000, longitudeI: -985795000 });
  await hear(Portnums.PortNum.POSITION_APP, toBinary(Mesh.PositionSchema, position));
  await hear(Portnums.PortNum.TEXT_MESSAGE_APP, new TextEncoder().encode('At the river'));
  await expect(section).toContainText('Connected to Base (USB 303a:1001) · 1 other node known · 1 on the map.');
  await panel.getByRole('button', { name: 'Back' }).click();
  await expect(page.getByTitle('Bo')).toBeVisible();
  await page.locator('#btnMenu').click();
  await page.locator('#drawer').getByRole('button', { name: 'Team Chat' }).click();
  const chat = page.getByRole('dialog', { name: 'Team Chat' });
  await expect(chat).toContainText('At the river');
  await chat.getByLabel('Chat message').fill('On my way');
  await page.keyboard.press('Enter');
  const sent = () =>
    page.evaluate(() =>
      (globalThis as unknown as { radioHeard: number[][] }).radioHeard.map((bytes) => String.fromCharCode(...bytes)),
    );
  await expect.poll(async () => (await sent()).join()).toContain('On my way');
  await page.evaluate('unplugRadio()');
  await expect(page.getByRole('alert')).toContainText('The radio (USB 303a:1001) went away.');
});

test('a drone is on the map and in the panel while its link is open', async ({ page }) => {
  const bridge = new WebSocketServer({ port: 0 });
  const fields = { lat: 398_283_000, lon: -985_795_000, relativeAlt: 9000 };
  const position = Object.assign(new common.GlobalPositionInt(), fields);
  bridge.on('connection', (app) => app.send(new MavLinkProtocolV2(7, 1).serialize(position, 1)));
  const panel = await openSection(page, 'Drone tracking');
  await panel.getByRole('button', { name: 'Connect WebSocket Drone' }).click();
  await expect(page.getByRole('alert')).toContainText('Enter the MAVLink bridge URL');
  await panel.getByLabel('Drone bridge address').fill(`localhost:${(bridge.address() as AddressInfo).port}`);
  await panel.getByRole('button', { name: 'Connect WebSocket Drone' }).click();
  await expect(panel.locator('#syncDroneSection')).toContainText('Alt 9.0 m');
  await expect(page.getByTitle('Drone 7')).toHaveCount(1);
  for (const app of bridge.clients) app.terminate();
  await expect(page.getByRole('alert')).toContainText('The link to the drone was lost');
  await expect(page.getByTitle('Drone 7')).toHaveCount(0);
  bridge.close();
});
