/*
 * Checks the stateless rules for positions with tables of cases: which are rejected, which of two
 * is shown, how old one is and what an error means. Times are offsets from a fixed `now`, so no
 * result depends on the real clock.
 */
import { expect, test } from 'vitest';
import { classifyLocationError, fixRejectionReason, type PositionFix, positionAgeMs, shouldReplaceFix } from './fixes';

const at = (latitude: unknown, longitude: unknown) => ({ coords: { latitude, longitude } });

// Only an exact 0, 0 is null island; a millionth of a degree beside it passes.
test.each([
  [undefined, 'no-position'],
  [{}, 'no-coords'],
  [at('47', 8), 'not-a-number'],
  [at(Number.NaN, 8), 'not-finite'],
  [at(90.5, 8), 'out-of-range'],
  [at(0, 0), 'null-island'],
  [at(0, 0.000001), null],
])('the position %o is rejected as %s', (fix, reason) => expect(fixRejectionReason(fix)).toBe(reason));

const now = 1_700_000_000_000;
const fix = (provider: PositionFix['provider'], seconds: number, accuracy: number | null): PositionFix => ({
  provider,
  timestamp: now + seconds * 1000,
  coords: { latitude: 47, longitude: 8, accuracy },
});

// Offsets are in seconds, the last number of each fix is its accuracy in metres. Going from 10 m
// to 150 m loses 140 m, within the tolerated 200; going to 250 m loses 240 m, and the current fix
// stays.
test.each<[string, PositionFix, PositionFix, boolean]>([
  ['a satellite fix holds for 15 s', fix('gps', 0, 8), fix('network', 10, 5), false],
  ['then a worse one of another source still loses', fix('gps', 0, 8), fix('network', 20, 30), false],
  ['after a minute any newer one wins', fix('gps', 0, 8), fix('network', 61, 30), true],
  ['a better one wins though it is older', fix('gps', 0, 10), fix('gps', -5, 5), true],
  ['a worse one of the same source wins', fix('gps', 0, 10), fix('gps', 5, 150), true],
  ['unless it is far worse', fix('gps', 0, 10), fix('gps', 5, 250), false],
  ['without an accuracy the newer wins', fix('external', 0, null), fix('external', 1, null), true],
  ['and the older loses', fix('external', 0, null), fix('external', -1, null), false],
])('%s', (_rule, current, next, isTaken) => expect(shouldReplaceFix(current, next)).toBe(isTaken));

test('clocks may differ by a minute', () => {
  // A stamp 30 s ahead is tolerated and its age is cut to 0 rather than being negative.
  expect(positionAgeMs(fix('gps', 30, 5), now)).toBe(0);
  expect(positionAgeMs(fix('gps', 61, 5), now)).toBeNull();
});

// The first sign that fits wins: code 1 with the message 'Timeout' fits both 'denied' and
// 'timeout', and 'denied' stands earlier in the list. A bare string is matched as if it were a
// message.
test.each([
  [{ code: 1, message: 'Timeout' }, 'denied'],
  [{ message: 'Location services are disabled' }, 'disabled'],
  [{ code: 'LOCATION_DISABLED', message: 'x' }, 'disabled'],
  [{ code: 'OS-PLUG-GLOC-0009', message: 'x' }, 'enable-refused'],
  [{ code: 3, message: '' }, 'timeout'],
  ['The request timed out', 'timeout'],
  [{ code: 2, message: 'kCLError' }, 'unavailable'],
  [{ code: 'EXTERNAL_GNSS_STALE', message: 'External GNSS stopped reporting a position' }, 'unknown'],
  [undefined, 'unknown'],
])('the error %o means %s', (error, reason) => expect(classifyLocationError(error)).toBe(reason));
