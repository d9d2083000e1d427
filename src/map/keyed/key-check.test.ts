import { expect, test, vi } from 'vitest';
import { checkProviderKey, explainGoogleKeyProblem } from './key-check';

test.each([
  ['mapbox', () => new Response('tile'), ''],
  [
    'stadia',
    () => Response.json({ message: 'Unknown key' }, { status: 401 }),
    'Stadia Maps refused this key (HTTP 401): Unknown key',
  ],
  ['here', () => Response.json({ error: 'Forbidden' }, { status: 403 }), 'HERE refused this key (HTTP 403): Forbidden'],
  ['tomtom', () => new Response('\n<html>No</html>', { status: 403 }), 'TomTom refused this key (HTTP 403).'],
  ['azure', () => new Response('\u0000PNG', { status: 500 }), 'Azure Maps refused this key (HTTP 500).'],
  [
    'thunderforest',
    () => new Response('', { status: 503, statusText: 'Offline' }),
    'Could not reach Thunderforest: Check the connection and try again.',
  ],
  ['bing', () => Response.json({ authenticationResultCode: 'ValidCredentials' }), ''],
  ['bing', () => Response.json({}), 'Bing Maps did not accept this key (no answer).'],
  ['google', () => Response.json({ session: 's' }), ''],
  [
    'google',
    () => Response.json({ error: { message: 'Billing is off' } }, { status: 403 }),
    "Google needs a billing account on this key's project before the Map Tiles API works. Google bills only past its free monthly allowance.",
  ],
  ['constructor', () => new Response(), 'There is nothing to check this key against.'],
])('what %s answers to a check is explained (%#)', async (provider, respond, problem) => {
  vi.stubGlobal('fetch', async () => respond());
  expect(await checkProviderKey(provider, 'key')).toBe(problem);
});

test('the check asks for a tile of the provider’s first basemap, and a lost network is a problem too', async () => {
  const fetching = vi.fn().mockRejectedValue(new TypeError('Failed to fetch'));
  vi.stubGlobal('fetch', fetching);
  expect(await checkProviderKey('os', ' a/b ')).toBe('Could not reach Ordnance Survey: Failed to fetch');
  expect(fetching.mock.calls[0][0]).toBe('https://api.os.uk/maps/raster/v1/zxy/Outdoor_3857/2/1/1.png?key=a%2Fb');
});

test.each([
  ['API_KEY_SERVICE_BLOCKED: Requests are blocked', /^This key is not allowed/],
  ['The API has not been used in project 1', /is not enabled/],
  ['API_KEY_INVALID', /not a valid API key/],
  [
    'API_KEY_HTTP_REFERRER_BLOCKED: Requests from referer https://example.org/ are blocked.',
    /restricted to particular websites/,
  ],
  ['Something new', /^Something new$/],
  ['', /^Google refused the key\.$/],
])('Google’s “%s” is explained', (message, explanation) => {
  expect(explainGoogleKeyProblem(message)).toMatch(explanation);
});
