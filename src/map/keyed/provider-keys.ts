/** The user's keys for the map providers. They stay on this device, encrypted, and are sent to their provider alone. */
import { moduleState } from '../../core/module-state';
import { loadSecrets, readSecret, saveSecret } from '../../core/storage/secret-store';
import { forgetProviderAccess, googleSessionsName, readGoogleSessions } from './provider-access';
import { mapKeyProviders, type ProviderId } from './provider-table';

const storageName = (provider: string): string =>
  provider === 'google' ? 'quarl-google-tiles-key' : `quarl-map-key-${provider}`;

const state = moduleState(() => ({ loading: undefined as Promise<void> | undefined }));

/**
 * Reads the keys once. Tile requests wait for it by themselves; whoever asks `getProviderKey` early in the page's life
 * awaits it first.
 */
export function loadProviderKeys(): Promise<void> {
  const names = [...mapKeyProviders.map(({ id }) => storageName(id)), googleSessionsName];
  state.loading ??= loadSecrets(names).then(readGoogleSessions);
  return state.loading;
}

/** Empty when there is none. */
export const getProviderKey = (provider: string): string => readSecret(storageName(provider)).trim();

export const getGoogleTilesKey = (): string => getProviderKey('google');

/** An empty key removes the saved one. False when this device can keep the key only until the page is closed. */
export function setProviderKey(provider: ProviderId, key: string): Promise<boolean> {
  forgetProviderAccess(provider);
  return saveSecret(storageName(provider), key.trim());
}

// Other names for the same

export const setGoogleTilesKey = (key: string): Promise<boolean> => setProviderKey('google', key);
