/** What the providers gave out for a key: Google's sessions, and the addresses of tiles. A new key makes them void. */
import { moduleState } from '../../core/module-state';
import { readSecret, saveSecret } from '../../core/storage/secret-store';
import { getKeyedBaseProvider, type ProviderId } from './provider-table';

/** `expiry` is in ms since the epoch. */
export type GoogleTileSession = { token: string; expiry: number; key: string };
export type TileLocator = (z: number, x: number, y: number) => string;
/** An expiry of 0 means none. */
export type TileResolver = { locate: TileLocator; key: string; expiry: number };

export const googleSessionsName = 'quarl-google-tiles-sessions';

export const providerAccess = moduleState(() => ({
  googleSessions: new Map<string, GoogleTileSession>(),
  googleRejection: undefined as { key: string; at: number; error: Error } | undefined,
  /** By basemap. */
  resolvers: new Map<string, TileResolver>(),
}));

const isSession = (value: Partial<GoogleTileSession> | null): value is GoogleTileSession =>
  typeof value?.token === 'string' && typeof value.key === 'string' && typeof value.expiry === 'number';

export function readGoogleSessions(): void {
  try {
    const stored = Object.entries<GoogleTileSession | null>(JSON.parse(readSecret(googleSessionsName) || '{}'));
    providerAccess.googleSessions = new Map(
      stored.filter((entry): entry is [string, GoogleTileSession] => isSession(entry[1])),
    );
  } catch {
    // Unreadable sessions are made anew.
  }
}

/** Without a place to keep them, the sessions are made anew after the next start. */
export function saveGoogleSessions(): void {
  void saveSecret(googleSessionsName, JSON.stringify(Object.fromEntries(providerAccess.googleSessions)));
}

export function forgetProviderAccess(provider: ProviderId): void {
  if (provider === 'google') {
    providerAccess.googleRejection = undefined;
    providerAccess.googleSessions.clear();
    void saveSecret(googleSessionsName, '');
  }
  for (const basemap of providerAccess.resolvers.keys()) {
    if (getKeyedBaseProvider(basemap) === provider) providerAccess.resolvers.delete(basemap);
  }
}
