/*
 * Runs both TAK links, to a server and to a local bridge, over real sockets on a free port of this
 * machine. A test starts the other side first, as a tool process or a small server of its own,
 * then connects the app and acts as another TAK user through a plain WebSocket or UDP socket.
 * Nothing tells when a message has got through, so what has arrived is polled for. Objects,
 * contacts, chat and identity are module state that the app's functions share, and the links are
 * closed after each test before the tool is stopped.
 */
import type { ChildProcess } from 'node:child_process';
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';
import { decodeBase64 } from '../../core/base64';
import { buildCotDeleteXml } from '../../exchange/cot/write-item';
import { gps } from '../../location/position/gps-state';
import { deleteObject } from '../../objects/store/deletion';
import { addMapObject, changeItems } from '../../objects/store/local-changes';
import { findObject } from '../../objects/store/object-store';
import frames from '../../testing/tak-frames.json';
import { findFreePort, startTool, stopTool } from '../../testing/tool-process';
import type { ChatMessage } from '../links/chat-message';
import { getAtakStatus, getTakServerStatus } from '../links/link-hooks';
import { type LinkStatus, openTeamLinks, registerTeamLink } from '../links/link-list';
import { sendTeamChat } from '../links/outbox';
import { teamEvents } from '../links/team-events';
import { teamSyncIdentity } from '../session/identity';
import { startSendingToTeam } from '../session/send-to-team';
import { connectAtakBridge, sendToAtakBridge } from './bridge-link';
import { findTakContact, listTakContacts } from './contacts';
import { ownTakUid } from './own-tak';
import { disconnectAtakBridge } from './serial-link';
import { connectTakServer, disconnectTakServer } from './server-link';

const place = { lat: 46, lng: 8 };
const marker = { id: 'm1', type: 'marker', name: 'Camp', latlng: place };
const area = {
  id: 'a1',
  type: 'polygon',
  name: 'Area',
  latlngs: [place, { lat: 46.1, lng: 8 }, { lat: 46, lng: 8.1 }],
};

let port: number;
/** The app doesn't get through to the server. */
let isOutOfReach = false;
let tool: ChildProcess | undefined;

beforeEach(async () => {
  // `openSocket` looks up the global `WebSocket` at each attempt, so a change of `isOutOfReach`
  // counts from the next attempt on and leaves open sockets alone.
  vi.stubGlobal(
    'WebSocket',
    class extends WebSocket {
      constructor(url: string) {
        super(isOutOfReach ? 'ws://127.0.0.1:9' : url);
        // Node throws an 'error' event that has no listener, so one refused connection would
        // otherwise fail the whole run.
        this.on('error', () => {}); // in a page nobody has to listen
      }
    },
  );
  port = await findFreePort();
  Object.assign(teamSyncIdentity, { name: 'Ana', role: 'Member', team: 'Red' });
  // Only `getLatLng` exists on this position, hence the cast.
  gps.ownPosition = { getLatLng: () => place } as unknown as typeof gps.ownPosition;
  startSendingToTeam();
});

// The links go first: a tool that ends under an open link counts as a loss, and the link would
// start to reconnect.
afterEach(async () => {
  disconnectTakServer();
  disconnectAtakBridge();
  if (tool) await stopTool(tool);
});

/** Another member of the TAK server. */
async function joinServer() {
  // The listener is set before the socket opens, so no early event is missed. `find` gives the
  // first match or undefined, which makes a poll try again.
  const heard: string[] = [];
  const socket = new WebSocket(`ws://127.0.0.1:${port}`);
  socket.on('message', (data) => heard.push(String(data)));
  await once(socket, 'open');
  const find = (part: string) => heard.find((event) => event.includes(part));
  return { socket, heard, find };
}

test('a TAK server brings the others all that the user shares, and the user what the others do', async () => {
  tool = await startTool('relay', port);
  const other = await joinServer();
  // Added before the link exists, so it arrives only if connecting also sends what is already on
  // the map. The area below is added while the link is open.
  addMapObject(marker);
  await connectTakServer(`ws://127.0.0.1:${port}`);
  await expect.poll(() => other.find('a-f-G-U-C-I" how="m-g"')).toMatch(/callsign="Ana".*role="Team Member"/);
  // The closing quote belongs to the search: without it, `.obj.a1` would also match the uid of the
  // delete event, `.obj.a1.delete`.
  await expect.poll(() => other.find('.obj.m1"')).toContain('callsign="Camp"');
  addMapObject(area);
  await expect.poll(() => other.find('.obj.a1"')).toContain('u-d-f');
  deleteObject('a1');
  await expect.poll(() => other.find('.obj.a1.delete"')).toContain('__forcedelete');
  expect(sendTeamChat({ id: 'c1', type: 'text', content: 'Ready & waiting', ts: Date.now() } as ChatMessage)).toBe(
    true,
  );
  await expect.poll(() => other.find('b-t-f')).toContain('Ready &amp; waiting');

  const chats: unknown[] = [];
  teamEvents.chat.add((message) => chats.push(message));
  const self = ownTakUid();
  // The app's own person comes back to it, with single quotes, which XML allows as well. The
  // contact list below must have exactly one entry, so this one may not appear in it.
  other.socket.send(frames.person.xml.replace('ANDROID-1', self).replaceAll('"', "'"));
  // Another person as binary: three bytes in front, then the protobuf message.
  other.socket.send(new Uint8Array([0xbf, 1, 0xbf, ...decodeBase64(frames.person.protobuf)]));
  await expect
    .poll(() => listTakContacts())
    .toMatchObject([{ uid: 'ANDROID-1', callsign: 'Tom', takv_platform: 'ATAK-CIV' }]);
  // The colour is a signed 32-bit ARGB number: -65536 is 0xffff0000, opaque red, so the item gets
  // '#ff0000'.
  const drawn = (name: string) =>
    `<event version="2.0" uid="D-1" type="b-m-p-s-m" how="h-g-i-g-o"><point lat="46.2" lon="8.2"/><detail><contact callsign="${name}"/><color argb="-65536"/></detail></event>`;
  other.socket.send(drawn('Spot'));
  await expect.poll(() => findObject('tak:D-1')).toMatchObject({ name: 'Spot', color: '#ff0000' });
  changeItems([{ id: 'tak:D-1' }], { name: 'Renamed' });
  other.socket.send(drawn('Spot')); // as TAK devices repeat it
  // Sent after the repeated drawing on the same socket, which keeps the order. Once this chat has
  // arrived, the repeat has been handled too, and the name can be checked without polling.
  const chat = `<event version="2.0" uid="GeoChat.T.All Chat Rooms.1" type="b-t-f" how="h-g-i-g-o"><point lat="0" lon="0"/><detail><__chat senderCallsign="Tom" chatroom="All Chat Rooms" id="All Chat Rooms"/><remarks>Hello</remarks></detail></event>`;
  other.socket.send(chat);
  await expect.poll(() => chats).toMatchObject([{ content: 'Hello', name: 'Tom', via: 'atak' }]);
  expect(findObject('tak:D-1')?.name).toBe('Renamed');
  other.socket.send(buildCotDeleteXml('D-1'));
  await expect.poll(() => findObject('tak:D-1')).toBeUndefined();
});

test('a lost relay is shown, and when it comes back, it is told what others have heard meanwhile', async () => {
  tool = await startTool('relay', port);
  await connectTakServer(`ws://127.0.0.1:${port}`);
  // Set before the relay stops and kept until the other member has joined the new one. Otherwise
  // the app could reconnect and tell its news while nobody listens.
  isOutOfReach = true;
  await stopTool(tool);
  await expect.poll(getTakServerStatus).toBe('reconnecting');
  let status: LinkStatus = 'open';
  // A second link that takes every chat but hears no CoT, so the message counts as sent while the
  // TAK server still lacks it.
  registerTeamLink({ status: () => status, hearsCot: false, sendChat: () => true });
  // Two hours back, so that the time of the message can't be mistaken for the time of sending.
  const ts = Date.now() - 7_200_000;
  sendTeamChat({ id: 'c1', type: 'text', content: 'Found her', from: 'pself0001', ts } as ChatMessage);
  status = 'closed';
  tool = await startTool('relay', port);
  const other = await joinServer();
  isOutOfReach = false;
  await expect.poll(getTakServerStatus).toBe('open');
  // The event's time has whole seconds: `slice(0, -5)` cuts an ending such as '.123Z', and the Z
  // is put back.
  await expect.poll(() => other.find('Found her')).toContain(` time="${new Date(ts).toISOString().slice(0, -5)}Z"`);
});

// No tool runs on the port. A failed first attempt must leave the link 'closed' and not
// 'reconnecting', or it would go on trying after the caller was told of the failure.
test('where nobody listens, connecting fails and ends', async () => {
  await expect(connectTakServer(`ws://127.0.0.1:${port}`)).rejects.toThrow('TAK server connection failed');
  await expect(connectAtakBridge(`ws://127.0.0.1:${port}`)).rejects.toThrow('ATAK bridge connection failed');
  expect([getTakServerStatus(), getAtakStatus()]).toEqual(['closed', 'closed']);
});

test('the bridge passes on what TAK devices send to the network', async () => {
  tool = await startTool('atak-bridge', port);
  await connectAtakBridge(`ws://127.0.0.1:${port}`);
  const device = createSocket('udp4').bind(0, '127.0.0.1');
  // The multicast options can only be set on a bound socket.
  await once(device, 'listening');
  device.setMulticastInterface('127.0.0.1');
  device.setMulticastLoopback(true);
  // Repeated because UDP promises no delivery, and a datagram sent before the bridge listens is
  // lost. The timer is cleared before the socket closes, as sending on a closed one throws.
  const sending = setInterval(() => device.send(frames.person.xml, 6969, '239.2.3.1'), 200);
  await expect.poll(() => findTakContact('ANDROID-1')).toMatchObject({ callsign: 'Tom' });
  clearInterval(sending);
  device.close();
  disconnectAtakBridge();
  expect(listTakContacts()).toEqual([]);
});

test('a bridge that the app has found by itself hears nothing of the user', async () => {
  const bridge = new WebSocketServer({ port });
  const heard: string[] = [];
  bridge.on('connection', (socket) => {
    socket.on('message', (data) => heard.push(String(data)));
    const record = { type: 'cot_detection', uid: 'soRD-1', lat: 46, lon: 8, score: 0.9, marker: 'x', callsign: 7 };
    // Latitude 460 is out of range and goes first, so the good record must still get through after
    // it.
    for (const lat of [460, 46]) socket.send(JSON.stringify({ ...record, lat }));
  });
  const tell = () => sendToAtakBridge({ t: 'pos', d: place });
  await connectAtakBridge(`ws://127.0.0.1:${port}`, { isTrusted: false });
  await expect.poll(() => listTakContacts()).toHaveLength(1);
  expect(listTakContacts()[0]).not.toHaveProperty('marker');
  expect([tell(), openTeamLinks()]).toEqual([false, []]);
  // Without the option the link is trusted, and the same message is now taken.
  await connectAtakBridge(`ws://127.0.0.1:${port}`);
  expect(tell()).toBe(true);
  // Exactly two messages also proves that nothing was sent during the untrusted connection.
  await expect.poll(() => heard.map((text) => JSON.parse(text))).toMatchObject(Array(2).fill({ t: 'pos', d: place })); // the first by itself
  disconnectAtakBridge();
  bridge.close();
});
