/*
 * Plays a radio on a fake serial port and follows what it says through the bridge to the chat, the
 * TAK contacts and another team link, and back. `say` puts framed messages into the port,
 * `takeSent` takes out what the app wrote, and `connect` goes through the opening exchange that
 * most tests begin with. `relayed` and `chats` gather what came out at the other ends. The clock
 * is a fake one, so time moves only where a test advances it.
 */
import { create, fromBinary, toBinary } from '@bufbuild/protobuf';
import { ATAK, Mesh, Portnums } from '@meshtastic/protobufs';
import { beforeEach, expect, test, vi } from 'vitest';
import { createSerialPort } from '../../testing/serial-port';
import type { ChatMessage } from '../links/chat-message';
import { getRadioState } from '../links/link-hooks';
import { registerTeamLink } from '../links/link-list';
import { sendTeamChat } from '../links/outbox';
import { teamEvents } from '../links/team-events';
import { teamSyncIdentity } from '../session/identity';
import { handlePeerPosition } from '../session/peers';
import { listTakContacts } from '../tak/contacts';
import { ingestTakChat } from '../tak/ingest';
import { ownTakUid } from '../tak/own-tak';
import { frameMeshPacket } from './framing';
import { disconnectRadio, openRadio, sendRadioPosition } from './radio-bridge';
import { createWebSerialRadioLink } from './radio-link';

type FromRadio = NonNullable<Parameters<typeof create<typeof Mesh.FromRadioSchema>>[1]>['payloadVariant'];

let device: ReturnType<typeof createSerialPort>;
const relayed: string[] = [];
const chats: ChatMessage[] = [];
const place = { lat: 46, lng: 8 };

// Another link of the team, registered once for the whole run. `push` returns the new length, so
// `sendCot` reports success.
registerTeamLink({ status: () => 'open', hearsCot: true, sendCot: (event) => relayed.push(event) > 0 });

beforeEach(() => {
  // The ages and times in the tests are reckoned from this moment.
  vi.useFakeTimers({ now: Date.UTC(2027, 0, 1) });
  vi.stubGlobal('navigator', { serial: {} });
  device = createSerialPort();
  Object.assign(teamSyncIdentity, { name: 'Ana', role: 'Medic' });
  // Emptied in place, because the registered link and the listeners hold these same arrays.
  relayed.length = chats.length = 0;
  teamEvents.chat.add((message) => chats.push(message as ChatMessage));
});

/** What the radio was sent since the last call. */
function takeSent() {
  // `splice` empties the port's record, so what is returned here isn't returned again.
  const bytes = new Uint8Array(device.written.splice(0));
  const messages = [];
  // The length stands in the third and fourth byte, the high one first. The search goes on behind
  // the end of a frame, so a 0x94 inside a message isn't taken for a start.
  for (let at = bytes.indexOf(0x94); at >= 0; ) {
    const end = at + 4 + bytes[at + 2] * 256 + bytes[at + 3];
    messages.push(fromBinary(Mesh.ToRadioSchema, bytes.subarray(at + 4, end)).payloadVariant);
    at = bytes.indexOf(0x94, end);
  }
  return messages;
}

/**
 * Also empties the record: messages of other kinds, such as requests for the configuration, are
 * dropped and can't be read afterwards.
 */
function takeTakPackets() {
  return takeSent().flatMap((message) => {
    const data = message.case === 'packet' && message.value.payloadVariant;
    return data && data.case === 'decoded' ? fromBinary(ATAK.TAKPacketSchema, data.value.payload) : [];
  });
}

async function say(payloadVariant: FromRadio): Promise<void> {
  device.send(frameMeshPacket(toBinary(Mesh.FromRadioSchema, create(Mesh.FromRadioSchema, { payloadVariant }))));
  // Advancing by 0 ms lets waiting promises run while the clock stands still.
  await vi.advanceTimersByTimeAsync(0);
}

/**
 * Node 9 is the one that `connect` introduces as Bo, and by default it speaks to everyone. The
 * packet id is 7 throughout, which shows up in the chat uid further down.
 */
const hear = (portnum: Portnums.PortNum, payload: Uint8Array, from = 9, to = 0xffffffff) =>
  say({ case: 'packet', value: { from, to, id: 7, payloadVariant: { case: 'decoded', value: { portnum, payload } } } });
const hearText = (text: string, from?: number, to?: number) =>
  hear(Portnums.PortNum.TEXT_MESSAGE_APP, new TextEncoder().encode(text), from, to);
const hearTak = (message: Parameters<typeof create<typeof ATAK.TAKPacketSchema>>[1]) =>
  hear(Portnums.PortNum.ATAK_PLUGIN, toBinary(ATAK.TAKPacketSchema, create(ATAK.TAKPacketSchema, message)));

async function connect(): Promise<void> {
  // Not awaited yet: the opening may wait for timers, which run only when the next line advances
  // them.
  const opening = openRadio(createWebSerialRadioLink(device.port));
  await vi.advanceTimersByTimeAsync(100);
  await opening;
  const [request] = takeSent();
  await say({ case: 'myInfo', value: { myNodeNum: 5 } });
  await say({ case: 'nodeInfo', value: { num: 5, user: { longName: 'Base' } } });
  await say({ case: 'nodeInfo', value: { num: 9, user: { shortName: 'Bo' } } });
  // The wrong id must not end the exchange, so the state is still `syncing` below.
  await say({ case: 'configCompleteId', value: (request.value as number) - 1 }); // asked by another app
  expect(getRadioState().state).toBe('syncing');
  // Only the id from the app's own request completes it.
  await say({ case: 'configCompleteId', value: request.value as number });
}

/**
 * The content doubles as the id.
 */
const message = (content: string, more = {}) => ({ id: content, type: 'text', content, ...more }) as ChatMessage;

test('a radio tells its name and whom it knows, and people it hears are on the map and on the TAK links', async () => {
  await connect();
  // Two nodes were introduced, but 5 is the radio itself, so one is counted.
  expect(getRadioState()).toMatchObject({ state: 'ready', where: 'USB 1546:1a8', name: 'Base', nodes: 1 });
  const contact = { callsign: 'Cy', deviceCallsign: 'ANDROID-1' };
  const value = { latitudeI: 460000000, longitudeI: 80000000 };
  await hearTak({ contact, payloadVariant: { case: 'pli', value } });
  await hear(Portnums.PortNum.POSITION_APP, toBinary(Mesh.PositionSchema, create(Mesh.PositionSchema, value)));
  // 460000000 × 1e-7 is 46°. The plain position has no uid of its own, so one is made from the
  // node number in eight hex digits. It goes stale 1,800,000 ms, or 30 minutes, after now.
  expect(listTakContacts()).toMatchObject([
    { uid: 'ANDROID-1', callsign: 'Cy', lat: 46, lon: 8, heardBy: 'radio' },
    { uid: 'MESHTASTIC-!00000009', callsign: 'Bo', staleMs: Date.UTC(2027, 0, 1) + 1_800_000 },
  ]);
  expect(getRadioState().contacts).toBe(2);
  expect(relayed).toHaveLength(2);
  expect(relayed.join()).not.toContain('<track'); // nobody has said where they go
});

test('a text that the radio has kept for the app has the time at which it was heard', async () => {
  await connect();
  const value = { portnum: Portnums.PortNum.TEXT_MESSAGE_APP, payload: new TextEncoder().encode('At the lake') };
  // In seconds, as the radio counts, and two hours before the fake present; the chat has it in ms.
  const rxTime = Date.UTC(2026, 11, 31, 22) / 1000;
  await say({ case: 'packet', value: { from: 9, to: 0xffffffff, rxTime, payloadVariant: { case: 'decoded', value } } });
  expect(chats).toMatchObject([{ content: 'At the lake', ts: rxTime * 1000 }]);
});

// The times are ages in seconds, and the last column is the age expected. 1e9 seconds back is in
// 1995, before the limit of 2020, and −600 is ten minutes ahead.
test.each([
  ['its own time', { time: 600 }, 600],
  ['that at which the radio heard it', { time: 0, heard: 300 }, 300],
  ['now, when the time is before 2020', { time: 1e9 }, 0],
  ['now, when the time is to come', { time: -600 }, 0],
])('a position of another radio has %s', async (_case, { time, heard }: { time: number; heard?: number }, age) => {
  await connect();
  const now = Date.UTC(2027, 0, 1) / 1000;
  // A `time` of 0 stays 0 instead of becoming `now`, so the message carries no time of its own.
  const position = { latitudeI: 46e7, longitudeI: 8e7, time: time && now - time };
  const payload = toBinary(Mesh.PositionSchema, create(Mesh.PositionSchema, position));
  const data = { case: 'decoded' as const, value: { portnum: Portnums.PortNum.POSITION_APP, payload } };
  // Sent to node 1, which is neither this radio nor everyone: a position counts all the same,
  // unlike a private text.
  await say({ case: 'packet', value: { from: 9, to: 1, id: 7, rxTime: heard && now - heard, payloadVariant: data } });
  // The relayed event has its time without milliseconds.
  const seen = new Date((now - age) * 1000).toISOString().replace('.000', '');
  expect(relayed.at(-1)).toContain(`time="${seen}"`);
  expect(listTakContacts()).toMatchObject([{ ts: (now - age) * 1000 }]);
});

test('each chat crosses once, and what comes back stays away', async () => {
  await connect();
  await hearText('Hello');
  // Addressed to this radio alone, and the next comes from the radio itself; neither may reach the
  // chat or the link.
  await hearText('for one', 9, 5);
  await hearText('my own', 5);
  expect(chats).toMatchObject([{ content: 'Hello', name: 'Bo', via: 'lora' }]);
  expect(relayed).toHaveLength(1);
  // The uid under which the text from the radio was relayed: its sender, the room, then the node
  // and packet number. A server sends it back like this.
  const uid = 'GeoChat.MESHTASTIC-!00000009.All Chat Rooms.mt-00000009-7';
  const fromServer = { type: 'cot_chat', from: 'Bo', room: '', chat_id: '', text: 'Hello', ts: 1 } as const;
  ingestTakChat({ ...fromServer, uid, sender_uid: 'MESHTASTIC-!00000009' });
  expect(chats[1].id).toBe(chats[0].id); // the chat shows it once
  // What came from the mesh isn't sent to it again.
  expect(takeTakPackets()).toEqual([]);

  const other = { ...fromServer, uid: 'GeoChat.A.All Chat Rooms.m1', sender_uid: 'A', text: 'From TAK' };
  // The same uid twice makes one packet.
  for (let times = 0; times < 2; times++) ingestTakChat(other);
  // With a `chat_id` it is meant for one person, so it stays off the radio.
  ingestTakChat({ ...other, uid: 'GeoChat.A.B.m2', chat_id: 'B' });
  // A sender with this prefix is on the mesh already, so repeating the text there would double it.
  const another = 'MESHTASTIC-!0000000a'; // heard by the radio of a colleague
  ingestTakChat({ ...other, uid: `GeoChat.${another}.All Chat Rooms.mt-1`, sender_uid: another });
  await vi.advanceTimersByTimeAsync(0);
  const [sent, ...more] = takeTakPackets();
  expect(more).toEqual([]);
  expect(sent).toMatchObject({
    contact: { deviceCallsign: 'A|m1' },
    payloadVariant: { value: { message: expect.stringMatching(/\d\d:\d\d From TAK$/) } }, // said long ago
  });
  // The packet comes back over the radio. `relayed` still holds only the first `Hello`.
  await hearTak(sent);
  expect(relayed).toHaveLength(1);
});

test('the own chat goes out as it fits, voice notes do not, and its echo is no news', async () => {
  expect(sendTeamChat(message('nobody hears'))).toBe(false);
  await connect();
  expect(sendTeamChat(message('UklGRg==', { type: 'audio' }))).toBe(false);
  // 360 characters, but 600 bytes in UTF-8, since a Cyrillic letter takes two. That is more than a
  // frame of 512 bytes holds, so the text must be cut and end in `…`.
  expect(sendTeamChat(message('Жду у реки. '.repeat(30)))).toBe(true);
  await vi.advanceTimersByTimeAsync(0);
  const [sent] = takeTakPackets();
  expect(sent.contact).toMatchObject({ callsign: 'Ana', deviceCallsign: expect.stringContaining(`${ownTakUid()}|`) });
  expect((sent.payloadVariant.value as ATAK.GeoChat).message).toMatch(/^Жду у реки. Жду .*…$/);
  await hearTak(sent); // by another radio
  // The own words, heard again, are neither shown as a new chat nor passed on.
  expect([chats, relayed]).toEqual([[], []]);
});

test('a position is sent every 15 s on the move, every 2 minutes at rest, and not when it is old', async () => {
  await connect();
  const times: number[] = [];
  const start = Date.now();
  for (let second = 0; second <= 200; second += 4) {
    // Moves for 60 s, then rests at 0.006, which is just where 60 × 1e-4 has led, so there is no
    // jump at the change.
    const lat = place.lat + (second < 60 ? second * 1e-4 : 0.006);
    sendRadioPosition({ lat, lng: 8, ts: Date.now(), heading: 90 });
    await vi.advanceTimersByTimeAsync(0);
    times.push(...takeTakPackets().map(() => (Date.now() - start) / 1000));
    await vi.advanceTimersByTimeAsync(4000);
  }
  // Reports come every 4 s, so the first one past 15 s is at 16. At 64 the place still differs
  // from the one sent at 48; after that it rests, and 120 s later makes 184.
  expect(times).toEqual([0, 16, 32, 48, 64, 184]);
  // The two minutes of rest are over by now, so only the age of the position, an hour, can hold it
  // back.
  await vi.advanceTimersByTimeAsync(120_000);
  sendRadioPosition({ ...place, ts: Date.now() - 3_600_000 });
  await vi.advanceTimersByTimeAsync(0);
  expect(takeTakPackets()).toEqual([]);
});

test('a teammate of the session is on the map once', async () => {
  await connect();
  handlePeerPosition({ ...place, peerId: 'pmember01' }, 'pmember01');
  // Behind the prefix is the peer id of the session, by which both reports are known to be one
  // person.
  const contact = { callsign: 'Ada', deviceCallsign: 'QUARL.pmember01' };
  await hearTak({ contact, payloadVariant: { case: 'pli', value: { latitudeI: 460000000, longitudeI: 80000000 } } });
  expect(listTakContacts()).toEqual([]);
  expect(relayed).toHaveLength(1);
});

test('a radio that does not answer, or is unplugged, says so, and can be opened again', async () => {
  // Not awaited, as nothing answers; the 21 s below outlast the wait for a reply.
  void openRadio(createWebSerialRadioLink(device.port));
  await vi.advanceTimersByTimeAsync(21_000);
  expect(getRadioState()).toMatchObject({ state: 'off', error: expect.stringContaining('No reply from the radio') });
  // The same port is opened again, and success clears the old error.
  await connect();
  expect(getRadioState().error).toBe('');
  device.unplug();
  await vi.advanceTimersByTimeAsync(0);
  expect(getRadioState()).toMatchObject({ state: 'off', error: 'The device has been lost.' });
  // Called when the link has already gone, which must not throw.
  disconnectRadio();
});

test('a radio that has restarted is asked again', async () => {
  await connect();
  await say({ case: 'rebooted', value: true });
  // The restart alone makes the app ask again, and the radio counts as ready only once this new
  // request is answered.
  const [request] = takeSent();
  expect([request.case, getRadioState().state]).toEqual(['wantConfigId', 'syncing']);
  await say({ case: 'configCompleteId', value: request.value as number });
  expect(getRadioState().state).toBe('ready');
});

test('of two openings the later one counts', async () => {
  // Left pending while `connect` opens the same port. The earlier call must end with false and
  // must not disturb the state of the later one.
  const first = openRadio(createWebSerialRadioLink(device.port));
  await connect();
  expect(await first).toBe(false);
  expect(getRadioState().state).toBe('ready');
});
