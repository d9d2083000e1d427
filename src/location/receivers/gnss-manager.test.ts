/*
 * Drives the manager through a real byte port and the real NMEA decoder, with a simulated cable
 * and a simulated clock. `setUp` holds the opening of the link back until `finishOpening` is
 * called, which lets a test act while the manager is still connecting. Sentences given to `say`
 * travel as bytes through the port, become text and then fixes, and end up in `fixes`, while
 * failures end up in `errors`. Time passes by `advanceTimersByTimeAsync`, which also runs the
 * manager's watchdog.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createBytePort, freePort, type Line } from '../../core/ports/byte-port';
import type { PositionFix } from '../position/fixes';
import { createExternalGnssManager } from './gnss-manager';
import { readText } from './gnss-transport';
import { nmeaChecksum } from './nmea-sentences';

/**
 * Months count from zero, so this is 1 June 2026, 12:00 UTC. It equals the time `120000` and date
 * `010626` in the sentences, so the receiver's clock and the simulated one agree.
 */
const noon = Date.UTC(2026, 5, 1, 12);

/** A manager whose links the test opens, talks through and sees closed. */
function setUp() {
  const links: Line[] = [];
  const closed: number[] = [];
  let finishOpening = (): void => {};
  // Once resolved it stays so, and later connections of the same test open without waiting.
  const opened = new Promise<void>((resolve) => {
    finishOpening = resolve;
  });
  // `freePort` gets this same object in a test, and finds the port by it.
  const cable = {};
  const taken = vi.fn();
  const manager = createExternalGnssManager(() => {
    const port = createBytePort({ label: 'Cable', hardware: cable }, async (link) => {
      // `push` returns the new length, so links are numbered from 1, and `closed` being `[1]`
      // means that the first link was closed, once.
      const number = links.push(link);
      await opened;
      link.onClose(() => closed.push(number));
      return { label: 'Cable', baudRate: 9600 };
    });
    return readText(port, 'utf-8');
  }, taken);
  const fixes: PositionFix[] = [];
  const errors: unknown[] = [];
  manager.subscribe(
    (fix) => fixes.push(fix),
    (error) => errors.push(error),
  );
  // Speaks on the newest link, and does nothing before there is one. The decoder here demands a
  // checksum, so a right one of two hex digits is added.
  const say = (body: string): void =>
    links.at(-1)?.receive(new TextEncoder().encode(`$${body}*${nmeaChecksum(body).toString(16).padStart(2, '0')}\r\n`));
  return { manager, links, cable, taken, closed, finishOpening, fixes, errors, say };
}

async function setUpOpen() {
  const receiver = setUp();
  receiver.finishOpening();
  await receiver.manager.connect({});
  return receiver;
}

/**
 * The default minutes give 48° 07.038', which is 48 + 7.038 / 60 = 48.1173. Speed and course stay
 * empty.
 */
const rmc = (time: string, date: string, minutes = '07.038'): string =>
  `GPRMC,${time},A,48${minutes},N,01131.000,E,,,${date},,`;

beforeEach(() => {
  vi.useFakeTimers({ now: noon });
});

// The second sentence yields the same fix key as the first, so it isn't passed on.
test('a new fix reaches all subscribers once, and whoever comes later at once', async () => {
  const { manager, fixes, say } = await setUpOpen();
  say(rmc('120000', '010626'));
  say(rmc('120000', '010626'));
  expect(fixes).toMatchObject([{ coords: { latitude: 48.1173 }, timestamp: noon, timestampSource: 'gnss' }]);
  const late = vi.fn();
  manager.subscribe(late, vi.fn());
  expect(late).toHaveBeenCalledExactlyOnceWith(fixes[0]);
  expect(manager.status()).toMatchObject({ state: 'live', lastFixAt: noon, info: { baudRate: 9600 } });
});

// 16 October 2006 plus 1,024 weeks is 1 June 2026. The receiver's time is far more than a minute
// off, so the arrival counts. The last sentence arrives at noon + 6 s but repeats the receiver's
// time, so it keeps noon + 1 s. The third entry comes from the new subscription, not from the
// repetition.
test('a receiver with a wrong calendar has the times of arrival, and what it repeats grows old', async () => {
  const { manager, fixes, say } = await setUpOpen();
  say(rmc('120000', '161006')); // 1,024 weeks behind
  await vi.advanceTimersByTimeAsync(1000);
  say(rmc('120001', '161006', '07.050'));
  await vi.advanceTimersByTimeAsync(5000);
  say(rmc('120001', '161006', '07.050'));
  manager.subscribe((fix) => fixes.push(fix), vi.fn());
  expect(fixes.map(({ timestamp }) => timestamp)).toEqual([noon, noon + 1000, noon + 1000]);
  expect(fixes.every(({ timestampSource }) => timestampSource === 'received')).toBe(true);
});

// The watchdog looks every 2 s. At 44 s the 45 s for a first fix aren't over, so 46 s is the first
// look that complains, and the state `stale` silences the following ones. After the fix at 64 s
// the limit is 12 s: the look at exactly 12 s passes, and the one at 14 s complains.
test('a receiver that never gets a fix, or gets no more, is told once', async () => {
  const { manager, errors, say } = await setUpOpen();
  await vi.advanceTimersByTimeAsync(44_000);
  expect(errors).toEqual([]);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(errors).toMatchObject([{ code: 'EXTERNAL_GNSS_NO_FIX', sinceMs: 46_000 }]);
  say(rmc('120104', '010626'));
  expect(manager.status().state).toBe('live');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(errors).toMatchObject([{}, { code: 'EXTERNAL_GNSS_STALE', sinceMs: 14_000 }]);
  expect(manager.status()).toMatchObject({ state: 'stale', error: 'External GNSS stopped reporting a position' });
});

// The state `error` keeps the watchdog from adding a second error or turning it into `stale`. The
// connection itself is kept, which is why a new fix can bring it back to `live`.
test('a lost link stays lost until the receiver speaks again', async () => {
  const { manager, links, errors, say } = await setUpOpen();
  say(rmc('120000', '010626'));
  links[0].fail(new Error('The device has been lost.'));
  await vi.advanceTimersByTimeAsync(60_000);
  expect(manager.status()).toMatchObject({ state: 'error', error: 'The device has been lost.' });
  expect(errors).toHaveLength(1);
  say(rmc('120100', '010626'));
  expect(manager.status().state).toBe('live');
});

// `isActive` stays false until the port's info is there, although the connection exists already.
// The third call, made when the link is open, gets the same info and opens nothing.
test('two calls make one connection', async () => {
  const { manager, links, finishOpening } = setUp();
  const both = Promise.all([manager.connect({}), manager.connect({})]);
  expect([manager.status().state, manager.isActive()]).toEqual(['connecting', false]);
  finishOpening();
  expect(await both).toEqual([{ label: 'Cable', baudRate: 9600 }, await manager.connect({})]);
  expect(links).toHaveLength(1);
});

// Unlike a lost link, a taken port makes the manager drop its connection. Otherwise the second
// `connect` would return the old one.
test('a receiver whose port something else takes is off, and another can be connected', async () => {
  const { manager, cable, taken, closed, errors } = await setUpOpen();
  await freePort(cable);
  expect(taken).toHaveBeenCalledOnce();
  expect(errors).toMatchObject([{ message: 'Another part of the app uses this device now.' }]);
  expect([manager.isActive(), closed]).toEqual([false, [1]]);
  await manager.connect({});
  expect(manager.isActive()).toBe(true);
});

test('a link that opens after the disconnect is closed', async () => {
  const { manager, links, closed, finishOpening, fixes, say } = setUp();
  const connecting = manager.connect({});
  // The disconnect has to come while the link is waiting to open, so the test first waits until
  // the opening has begun.
  await vi.waitFor(() => expect(links).toHaveLength(1));
  // Must return although the link hasn't opened yet, as `finishOpening` is called after it.
  await manager.disconnect();
  finishOpening();
  await expect(connecting).rejects.toThrow('disconnected');
  say(rmc('120000', '010626'));
  expect(closed).toEqual([1]);
  expect([manager.isActive(), manager.status().state, fixes]).toEqual([false, 'idle', []]);
});

test('subscribers hear of the next receiver too', async () => {
  const { manager, fixes, closed, say } = await setUpOpen();
  await manager.disconnect();
  await manager.connect({});
  // Goes through the second link, as `say` takes the newest.
  say(rmc('120000', '010626'));
  expect([closed, fixes.length]).toEqual([[1], 1]);
});
