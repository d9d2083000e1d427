import { expect, test } from 'vitest';
import { createCotStream, parseSerialCotEvent, splitCotXmlStream } from './stream';

const bytes = (text: string) => new TextEncoder().encode(text);

const event = (remarks: string, attributes = 'type="a-u-G"', point = 'lat="47" lon="11"') =>
  `<event uid="e" ${attributes}><point ${point}/><detail><contact callsign="Zoë"/><remarks>${remarks}</remarks></detail></event>`;

test('events are found in a noisy stream, whatever its chunks are', () => {
  const text = event('Füße');
  const stream = createCotStream();
  const whole = bytes(`noise ${text}\n${text}<eve`);
  const split = whole.indexOf(0xc3) + 1; // within a character
  expect(splitCotXmlStream(stream, whole.subarray(0, split))).toEqual([]);
  expect(splitCotXmlStream(stream, whole.subarray(split))).toEqual([text, text]);
  expect(splitCotXmlStream(stream, bytes(text.slice(4)))).toEqual([text]);

  splitCotXmlStream(stream, bytes('x'.repeat(5000)));
  expect(stream.text).toHaveLength(1024);
  splitCotXmlStream(stream, bytes(`<event>${'x'.repeat(260_000)}`));
  expect(stream.text.length).toBeLessThanOrEqual(128_000);
});

test('a detector and a chat are read from the line', () => {
  expect(parseSerialCotEvent(event('ArcFace: 82 Thermal 0.4'), 5)).toMatchObject({
    detection: { uid: 'e', callsign: 'Zoë', score: 0.82, rgb_score: 0.82, thermal_score: 0.4, ts: 5 },
  });
  expect(parseSerialCotEvent(event('Confidence: 70%'))).toMatchObject({
    detection: { score: 0.7, thermal_score: null },
  });
  const chat = { from: 'Zoë', room: 'All Chat Rooms', text: 'Hello' };
  expect(parseSerialCotEvent(event('Hello', 'type="b-t-f"', 'lat="0" lon="0"'))).toMatchObject({ chat });
  for (const text of ['<event', '<a/>', event('', '', 'lat="0" lon="0"'), event('', '', 'lat="x" lon="1"')]) {
    expect(parseSerialCotEvent(text)).toBeNull();
  }
});
