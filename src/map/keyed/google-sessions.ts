/** Google's Map Tiles service gives tiles only within a session, made with the user's key for one map type. */
import { markForTranslation } from '../../core/i18n/translation';
import { services } from '../../core/services';
import { type GoogleTileSession, providerAccess, saveGoogleSessions } from './provider-access';
import { getGoogleTilesKey, loadProviderKeys } from './provider-keys';
import { isAbort, requestProvider, shareRequest } from './provider-requests';

const minute = 60_000;
const day = 24 * 60 * minute;

export class GoogleKeyMissingError extends Error {
  constructor() {
    super('No Google Maps Platform API key has been entered');
  }
}

export class GoogleTilesError extends Error {
  constructor(
    message: string,
    /** The HTTP status; 0 when there was no answer. */
    readonly status: number,
  ) {
    super(message);
  }
}

export class GoogleKeyRejectedError extends GoogleTilesError {}

export class GoogleNetworkError extends Error {
  readonly transient = true;
  constructor(cause: unknown) {
    super(markForTranslation('Google imagery could not be reached. Check the connection.'), { cause });
  }
}

export const googleSessionTypes = new Map<string, { mapType: string; layerTypes?: string[] }>([
  ['satellite', { mapType: 'satellite' }],
  ['hybrid', { mapType: 'satellite', layerTypes: ['layerRoadmap'] }],
  ['roadmap', { mapType: 'roadmap' }],
  ['terrain', { mapType: 'terrain', layerTypes: ['layerRoadmap'] }],
]);

export async function requestGoogle(url: string, options?: RequestInit): Promise<Response> {
  try {
    return await requestProvider(url, options);
  } catch (error) {
    throw isAbort(error) ? error : new GoogleNetworkError(error);
  }
}

export const browserLanguage = (): string => globalThis.navigator?.language || 'en-US';

const browserRegion = (): string => browserLanguage().match(/^[a-z]{2,3}-([A-Z]{2})$/)?.[1] ?? 'US';

type SessionAnswer = {
  session?: string;
  /** In seconds, as a text. */
  expiry?: string;
  error?: { message?: string; details?: { reason?: string }[] };
};

function explainRefusal({ error }: SessionAnswer, status: number): GoogleTilesError {
  const reason = Array.isArray(error?.details) && error.details.find((detail) => detail?.reason)?.reason;
  const message = [reason, error?.message].filter(Boolean).join(': ') || `Google refused the session (${status})`;
  const isKeyRefused = status === 401 || status === 403 || (status === 400 && /API_KEY|API key/i.test(message));
  return new (isKeyRefused ? GoogleKeyRejectedError : GoogleTilesError)(message, status);
}

export async function createGoogleSession(type: string, key: string): Promise<GoogleTileSession> {
  const fields = googleSessionTypes.get(type);
  if (!fields) throw new GoogleTilesError(`Unknown Google map type ${type}`, 0);
  const response = await requestGoogle(`${services.googleTiles}/v1/createSession?key=${encodeURIComponent(key)}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ ...fields, language: browserLanguage(), region: browserRegion() }),
  });
  const answer: SessionAnswer = (await response.json().catch(() => null)) ?? {};
  if (!response.ok || !answer.session) throw explainRefusal(answer, response.status);
  const expiry = Number(answer.expiry) * 1000;
  return { token: answer.session, expiry: expiry > 0 ? expiry : Date.now() + day, key };
}

export async function getGoogleSession(type: string): Promise<GoogleTileSession> {
  await loadProviderKeys();
  const key = getGoogleTilesKey();
  if (!key) throw new GoogleKeyMissingError();
  const stored = providerAccess.googleSessions.get(type);
  if (stored?.key === key && stored.expiry > Date.now() + 10 * minute) return stored;
  const rejection = providerAccess.googleRejection;
  if (rejection?.key === key && Date.now() < rejection.at + 5 * minute) throw rejection.error;
  return shareRequest(`google ${type} ${key}`, () => renewSession(type, key));
}

async function renewSession(type: string, key: string): Promise<GoogleTileSession> {
  try {
    const session = await createGoogleSession(type, key);
    // The user may have changed the key meanwhile.
    if (key === getGoogleTilesKey()) {
      providerAccess.googleSessions.set(type, session);
      saveGoogleSessions();
    }
    return session;
  } catch (error) {
    if (error instanceof GoogleKeyRejectedError) providerAccess.googleRejection = { key, at: Date.now(), error };
    throw error;
  }
}

/** Tiles fail together: only the first may drop the session, the others would drop the new one. */
export function dropGoogleSession(type: string, session: GoogleTileSession): void {
  if (providerAccess.googleSessions.get(type) !== session) return;
  providerAccess.googleSessions.delete(type);
  saveGoogleSessions();
}
