/*
 * Runs the look-up by internet address against a stubbed `fetch`, and checks which services are
 * asked, in what order, and what becomes of bad answers and slow ones. `serve` puts in new answers
 * but leaves the token alone, so a token set in a test still holds after a second `serve`.
 */
import { expect, test, vi } from 'vitest';
import { services } from '../../core/services';
import { estimatePositionFromIp, ipPositionOnce } from './ip-position';

const known = { latitude: 47, longitude: 8 };

/** Answers by host. */
function serve(answers: Record<string, unknown>) {
  const request = vi.fn(async (url: string) => {
    const answer = answers[new URL(url).hostname];
    // The real `fetch` also rejects with a `TypeError` when a host can't be reached.
    if (answer === undefined) throw new TypeError('unreachable');
    return Response.json(answer);
  });
  vi.stubGlobal('fetch', request);
  Object.assign(services, {
    ipEcho: 'https://echo.test',
    ipLocation: 'https://keyed.test',
    openIpLocation: 'https://open.test/',
  });
  return request;
}

test('the keyed service is asked with a token alone, and the open one when it fails', async () => {
  const request = serve({ 'echo.test': { ip: '::1' }, 'keyed.test': { location: known }, 'open.test': known });
  expect(await estimatePositionFromIp()).toMatchObject({ coords: { ...known, accuracy: 25_000 }, _approx: true });
  expect(request).toHaveBeenCalledOnce();
  services.ipLocationToken = 'a&b';
  await estimatePositionFromIp();
  // The address and the token are both escaped; a raw `&` would end the token early.
  expect(request.mock.lastCall?.[0]).toBe('https://keyed.test/%3A%3A1/?token=a%26b');
  // The token is still set, so the echo service is tried first, fails, and the open one answers.
  serve({ 'open.test': known });
  expect(await estimatePositionFromIp()).toMatchObject({ coords: known });
});

test.each([{ ...known, success: false }, { latitude: '47', longitude: '8' }, null])(
  'the answer %o is no position, and is not asked for again',
  async (answer) => {
    const request = serve({ 'open.test': answer });
    expect(await ipPositionOnce()).toBeNull();
    expect(await ipPositionOnce()).toBeNull();
    // The promise is kept even though it gave null. The count also needs the token to be unset, as
    // the echo service would be asked first otherwise.
    expect(request).toHaveBeenCalledOnce();
  },
);

test('a service that takes too long uses up the time of the next', async () => {
  // Never answers, and rejects when the signal aborts, as `fetch` does.
  const request = vi.fn(
    (_url: string, { signal }: { signal: AbortSignal }) =>
      new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason))),
  );
  vi.stubGlobal('fetch', request);
  services.ipLocationToken = 'token';
  expect(await estimatePositionFromIp(20)).toBeNull();
  expect(request).toHaveBeenCalledOnce();
});
