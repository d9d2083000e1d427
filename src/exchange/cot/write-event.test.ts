import { expect, test } from 'vitest';
import { takChatMessageId } from './chat-id';
import { decodeCotInput } from './decode';
import { buildCotMarkerXml, buildCotPositionXml, buildGeoChatXml } from './write-event';

const now = Date.UTC(2026, 2, 1, 12, 0, 0, 700);
const times = 'time="2026-03-01T12:00:00Z" start="2026-03-01T12:00:00Z"';
const point = (lat: string, lon: string, hae = '0.0') =>
  `<point lat="${lat}" lon="${lon}" hae="${hae}" ce="9999999.0" le="9999999.0"/>`;

test('a position is written as TAK devices expect it', () => {
  const place = { uid: 'QUARL.p1', callsign: 'Jo', lat: 47, lon: -11.5 };
  const end = '<precisionlocation altsrc="GPS" geopointsrc="GPS"/><remarks>QUARLITH</remarks></detail></event>';
  const event = `<event version="2.0" uid="QUARL.p1" type="a-f-G-U-C-I" how="m-g" ${times} stale="2026-03-01T12:01:00Z">`;
  expect(buildCotPositionXml(place, now)).toBe(
    `${event}${point('47.0000000', '-11.5000000')}<detail><contact callsign="Jo"/>` +
      `<__group name="Cyan" role="Team Member"/>${end}`,
  );
  const more = { endpoint: '1.2.3.4:4242:tcp', takv: { device: 'Desktop' }, battery: 79.6, speed: 1.234, hae: 1200.04 };
  expect(buildCotPositionXml({ ...place, ...more }, now)).toBe(
    `${event}${point('47.0000000', '-11.5000000', '1200.0')}` +
      '<detail><contact callsign="Jo" endpoint="1.2.3.4:4242:tcp"/><uid Droid="Jo"/>' +
      '<__group name="Cyan" role="Team Member"/><status battery="80"/>' +
      `<takv device="Desktop" platform="QUARLITH" os="" version=""/><track course="0.0" speed="1.23"/>${end}`,
  );
});

test('a marker is written with its remarks, if it has any', () => {
  expect(buildCotMarkerXml({ uid: 'm', lat: 1, lon: 2, cotType: '', remarks: '<b>' }, now)).toBe(
    `<event version="2.0" uid="m" type="a-f-G" how="h-g-i-g-o" ${times} stale="2026-03-01T13:00:00Z">` +
      `${point('1.0000000', '2.0000000')}<detail><contact callsign="QUARL marker"/><remarks>&lt;b&gt;</remarks></detail></event>`,
  );
});

test('a chat message goes to all or to one, and reads back as it was written', () => {
  const chat = { senderUid: 'QUARL.p1', callsign: 'Jo', text: 'a < b & "c"' };
  const back = { from: 'Jo', sender_uid: 'QUARL.p1', text: chat.text };
  expect(decodeCotInput(buildGeoChatXml(chat, now))).toMatchObject({ ...back, room: 'All Chat Rooms' });
  const text = buildGeoChatXml({ ...chat, to: { uid: 'ANDROID-1', callsign: 'Tom' } }, now);
  expect(decodeCotInput(text)).toMatchObject({ ...back, room: 'Tom', chat_id: 'ANDROID-1' });
  expect(text).toMatch(
    /uid="GeoChat\.QUARL\.p1\.ANDROID-1\.[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-a[0-9a-f]{3}-[0-9a-f]{12}"/,
  );
});

test('a message has one id on every device', () => {
  expect(takChatMessageId('a')).toBe('atak:e40c292c335863da');
});
