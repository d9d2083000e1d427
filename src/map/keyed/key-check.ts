/** Asks a provider whether it accepts a key, and explains why not. */
import { translateText } from '../../core/i18n/translation';
import { services } from '../../core/services';
import { createGoogleSession } from './google-sessions';
import { requestProvider } from './provider-requests';
import { getKeyProvider, keyedBasemaps } from './provider-table';
import { fillTileTemplate } from './tile-resolvers';

/** Resolves with what is wrong with the key; with an empty text when it works. */
export async function checkProviderKey(provider: string, enteredKey: string): Promise<string> {
  const key = enteredKey.trim();
  if (provider === 'google') {
    try {
      await createGoogleSession('satellite', key);
      return '';
    } catch (error) {
      return explainGoogleKeyProblem(messageOf(error));
    }
  }
  const url = findProbeUrl(provider, key);
  return url ? probeKeyUrl(url, provider) : translateText('There is nothing to check this key against.');
}

const messageOf = (error: unknown): string => (error instanceof Error ? error.message : '');

function findProbeUrl(provider: string, key: string): string | undefined {
  const encoded = encodeURIComponent(key);
  switch (provider) {
    case 'bing':
      return `${services.bingTiles}/REST/v1/Imagery/Metadata/Aerial?output=json&key=${encoded}`;
    case 'azure':
      return `${services.azureTiles}/map/tileset?api-version=2024-04-01&tilesetId=microsoft.base.road&subscription-key=${encoded}`;
    case 'ion':
      return `${services.ionTiles}/v1/assets/2/endpoint?access_token=${encoded}`;
  }
  for (const basemap of keyedBasemaps.values()) {
    if (basemap.provider !== provider || !('url' in basemap.source)) continue;
    return fillTileTemplate(services[`${provider}Tiles`] + basemap.source.url, key)(2, 1, 1);
  }
}

export async function probeKeyUrl(url: string, provider: string): Promise<string> {
  const name = getKeyProvider(provider)?.name ?? provider;
  try {
    const response = await requestProvider(url);
    // So the service worker answers without a network.
    if (response.statusText === 'Offline') throw new Error(translateText('Check the connection and try again.'));
    if (!response.ok) return describeRefusal(name, response.status, findDetail(await response.text()));
    if (provider !== 'bing') return '';
    const code = (await response.json().catch(() => null))?.authenticationResultCode;
    if (code === 'ValidCredentials') return '';
    return translateText('Bing Maps did not accept this key ({code}).', { code: code || translateText('no answer') });
  } catch (error) {
    return translateText('Could not reach {name}: {message}', { name, message: messageOf(error) });
  }
}

const describeRefusal = (name: string, status: number, detail: string): string =>
  detail
    ? translateText('{name} refused this key (HTTP {status}): {detail}', { name, status, detail })
    : translateText('{name} refused this key (HTTP {status}).', { name, status });

/** What an error page says to a person; empty for markup and for anything that isn't plain text. */
function findDetail(body: string): string {
  try {
    const answer = JSON.parse(body);
    const { error, message, error_description, detailedError } = answer ?? {};
    const detail = error?.message ?? message ?? error_description ?? detailedError?.message ?? error;
    return typeof detail === 'string' ? detail : '';
  } catch {
    const text = body.trim();
    return text.startsWith('<') || /[^\t\n\r -~]/.test(text.slice(0, 40)) ? '' : text.slice(0, 200);
  }
}

export function explainGoogleKeyProblem(message: string): string {
  const says = (pattern: RegExp) => pattern.test(message);
  // "Requests from referer … are blocked" is about the website, not about the service.
  const isRestricted = says(/referr?er|_BLOCKED/i) && !says(/API_KEY_SERVICE_BLOCKED/i);
  if (says(/API_KEY_SERVICE_BLOCKED|are blocked/i) && !isRestricted) {
    return translateText(
      "This key is not allowed to use Google's Map Tiles API, the only Google service that delivers map tiles to apps. Google's demo keys never include it. For a normal key, add the Map Tiles API to the key's API restrictions in Google Cloud Console.",
    );
  }
  if (says(/has not been used in project|is disabled|SERVICE_DISABLED/i)) {
    return translateText(
      "The Map Tiles API is not enabled in this key's Google Cloud project. Enable it under APIs & Services ▸ Library ▸ Map Tiles API, then try again.",
    );
  }
  if (says(/billing/i)) {
    return translateText(
      "Google needs a billing account on this key's project before the Map Tiles API works. Google bills only past its free monthly allowance.",
    );
  }
  if (says(/API key not valid|API_KEY_INVALID/i)) {
    return translateText('Google says this is not a valid API key. Check that it was copied whole.');
  }
  if (isRestricted) {
    return translateText(
      "This key is restricted to particular websites, apps or addresses, so Google refuses it here. Allow this app in the key's application restrictions.",
    );
  }
  return message ? translateText(message) : translateText('Google refused the key.');
}
