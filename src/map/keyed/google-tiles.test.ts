import { beforeEach, expect, test, vi } from 'vitest';
import { getErrorLog } from '../../core/error-log';
import { eventually } from '../../testing/eventually';
import * as toasts from '../../ui/toasts';
import {
  createGoogleSession,
  fetchGoogleTile,
  fetchGoogleViewportCopyright,
  GoogleKeyMissingError,
  GoogleKeyRejectedError,
  getGoogleSession,
  noteGoogleTileFailure,
  parseGoogleTileUrl,
} from './google-tiles';
import { setProviderKey } from './provider-keys';

const minute = 60_000;
const tileUrl = 'quarl-google://satellite/3/1/2';

/** Google as it answers: sessions are numbered, and a test says how tiles are answered. */
function fakeGoogle(answerTile: (session: string | null) => Response = () => new Response('tile')) {
  const google = { sessions: 0, tiles: 0, bodies: [] as unknown[], answerSession: null as (() => Response) | null };
  vi.stubGlobal('fetch', async (address: string, options: RequestInit) => {
    const url = new URL(address);
    options.signal?.throwIfAborted();
    if (url.pathname === '/v1/createSession') {
      google.sessions++;
      google.bodies.push(JSON.parse(String(options.body)));
      const expiry = String(Date.now() / 1000 + 3600);
      return google.answerSession?.() ?? Response.json({ session: `s${google.sessions}`, expiry });
    }
    google.tiles++;
    return answerTile(url.searchParams.get('session'));
  });
  return google;
}

beforeEach(async () => {
  vi.useFakeTimers();
  await setProviderKey('google', ' my key ');
});

test.each([
  ['quarl-google://terrain/10/511/340', { type: 'terrain', z: 10, x: 511, y: 340 }],
  ['quarl-google://streets/1/1/1', null],
  ['quarl-google://hybrid/1/-1/1', null],
])('%s is read as %o', (url, tile) => {
  expect(parseGoogleTileUrl(url)).toEqual(tile);
});

test('tiles that start together share one session, which outlives the tile that asked first', async () => {
  const google = fakeGoogle();
  const first = new AbortController();
  const aborted = fetchGoogleTile(tileUrl, first.signal);
  const others = [fetchGoogleTile(tileUrl), fetchGoogleTile(tileUrl)];
  first.abort();
  await expect(aborted).rejects.toThrow(expect.objectContaining({ name: 'AbortError' }));
  expect((await Promise.all(others)).map((bytes) => bytes.byteLength)).toEqual([4, 4]);
  expect(google.sessions).toBe(1);
});

test('a session is used until ten minutes before its end', async () => {
  const google = fakeGoogle();
  await fetchGoogleTile(tileUrl);
  vi.setSystemTime(Date.now() + 49 * minute);
  await fetchGoogleTile(tileUrl);
  expect(google.sessions).toBe(1);
  vi.setSystemTime(Date.now() + 2 * minute);
  await fetchGoogleTile(tileUrl);
  expect(google.sessions).toBe(2);
});

test('tiles refused together renew their session once', async () => {
  const google = fakeGoogle((session) => new Response('tile', { status: session === 's1' ? 403 : 200 }));
  await Promise.all(Array.from({ length: 8 }, () => fetchGoogleTile(tileUrl)));
  expect(google.sessions).toBe(2);
});

test('a tile that is refused twice fails', async () => {
  const google = fakeGoogle(() => new Response(null, { status: 403 }));
  await expect(fetchGoogleTile(tileUrl)).rejects.toMatchObject({ message: 'Google tile 403', status: 403 });
  expect(google.tiles).toBe(2);
});

test('a tile that Google doesn’t have is empty', async () => {
  fakeGoogle(() => new Response('no such tile', { status: 404 }));
  expect((await fetchGoogleTile(tileUrl)).byteLength).toBe(0);
});

test('a rejected key is asked about again after five minutes, or at once when a key is saved', async () => {
  const google = fakeGoogle();
  google.answerSession = () => Response.json({ error: { message: 'API key not valid.' } }, { status: 400 });
  const ask = () => expect(getGoogleSession('roadmap')).rejects.toBeInstanceOf(GoogleKeyRejectedError);
  await ask();
  vi.setSystemTime(Date.now() + 4 * minute);
  await ask();
  expect(google.sessions).toBe(1);
  vi.setSystemTime(Date.now() + 2 * minute);
  await ask();
  expect(google.sessions).toBe(2);
  await setProviderKey('google', 'my key');
  await ask();
  expect(google.sessions).toBe(3);
});

test('a session that arrives after its key was changed is not kept', async () => {
  const google = fakeGoogle();
  const old = getGoogleSession('satellite');
  await eventually(() => expect(google.sessions).toBe(1));
  void setProviderKey('google', 'new key');
  await old;
  expect(await getGoogleSession('satellite')).toMatchObject({ token: 's2', key: 'new key' });
});

test.each([
  ['pt-BR', 'BR'],
  ['pt-br', 'US'],
  ['de', 'US'],
])('the browser language %s asks for the maps of %s', async (language, region) => {
  vi.stubGlobal('navigator', { language });
  const google = fakeGoogle();
  await createGoogleSession('hybrid', 'key');
  expect(google.bodies).toEqual([{ mapType: 'satellite', layerTypes: ['layerRoadmap'], language, region }]);
});

test('the copyright is asked for within Google’s limits', async () => {
  fakeGoogle();
  const fetching = vi.spyOn(globalThis, 'fetch');
  const box = { north: 89, south: -20, east: 200, west: -170 };
  fetching.mockImplementationOnce(async () => Response.json({ session: 's1' }));
  fetching.mockImplementationOnce(async () => Response.json({ copyright: ' Imagery ©2026 ' }));
  expect(await fetchGoogleViewportCopyright('satellite', box, 23.4)).toBe('Imagery ©2026');
  const query = new URL(String(fetching.mock.calls[1][0])).searchParams;
  expect(Object.fromEntries(query)).toMatchObject({ zoom: '22', north: '85', south: '-20', east: '180', west: '-170' });
});

test('the user is told of failures once a minute, and never sees an address', async () => {
  const toast = vi.spyOn(toasts, 'showToast');
  vi.stubGlobal('fetch', async (url: string) => {
    throw new TypeError(`Failed to parse URL from ${url}`);
  });
  const failure = await fetchGoogleTile(tileUrl).catch((error) => error);
  vi.spyOn(console, 'warn').mockReturnValue();
  noteGoogleTileFailure(failure);
  noteGoogleTileFailure(new GoogleKeyMissingError());
  expect(toast.mock.calls).toEqual([
    ['Google imagery: Google imagery could not be reached. Check the connection.', { type: 'warn' }],
  ]);
  vi.setSystemTime(Date.now() + minute);
  noteGoogleTileFailure(new GoogleKeyMissingError());
  expect(toast).toHaveBeenCalledTimes(2);
  expect(JSON.stringify([String(failure.cause), getErrorLog()])).not.toContain('key=');
});
