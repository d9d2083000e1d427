/**
 * Signing in again without a password after the Android app was installed anew: the device's credential store keeps a
 * restore key, which the service trades for a session. Elsewhere there is no such store, and nothing happens. No failure
 * reaches the user: the password is there. The texts below only tell when to try again.
 */
import { host } from '../../core/host';
import type { RestoreKeyAnswer } from '../../core/host-plugins';
import { moduleState } from '../../core/module-state';
import { readLocalText, writeLocalText } from '../../core/storage/local-text';
import { type AccountAnswer, callAccountApi } from './account-api';

/** Set when no restore is to be tried on this device any more. */
const checkedKey = 'quarl_restore_checked';
const attemptsKey = 'quarl_restore_attempts';
/** The account whose key the service has. */
const syncedKey = 'quarl_restore_synced';
/** No new key is made before this time. */
const retryKey = 'quarl_restore_retry_at';

const maxAttempts = 3;
const day = 86_400_000; // milliseconds

const state = moduleState(() => ({
  restoring: undefined as Promise<AccountAnswer['data']> | undefined,
  registering: undefined as Promise<void> | undefined,
}));

const post = (path: string, body: object, auth = false): Promise<AccountAnswer> =>
  callAccountApi(path, { method: 'POST', body, auth }).catch(() => ({ ok: false, status: 0, data: null }));

/** What the credential store is to be asked, in the service's words. */
async function askForOptions(path: string, auth = false): Promise<string | undefined> {
  const { ok, data } = await post(path, {}, auth);
  return ok && data?.options && typeof data.options === 'object' ? JSON.stringify(data.options) : undefined;
}

async function askVault(operation: 'find' | 'create', requestJson: string): Promise<RestoreKeyAnswer> {
  const answer = await host()
    .restoreKeys?.[operation]({ requestJson })
    .catch(() => undefined);
  return answer ?? { status: 'failed' };
}

const clearVault = async (): Promise<void> =>
  host()
    .restoreKeys?.clear()
    .catch(() => {});

function markChecked(): void {
  writeLocalText(checkedKey, '1');
  writeLocalText(attemptsKey, null);
}

function countFailure(): void {
  const attempts = (Number(readLocalText(attemptsKey)) || 0) + 1;
  if (attempts >= maxAttempts) markChecked();
  else writeLocalText(attemptsKey, String(attempts));
}

async function restore(): Promise<AccountAnswer['data']> {
  const options = await askForOptions('/v1/auth/restore/options');
  if (!options) return null;
  const { status, responseJson } = await askVault('find', options);
  if (status === 'none' || status === 'unavailable') {
    markChecked();
    return null;
  }
  if (status !== 'key' || !responseJson) {
    countFailure();
    return null;
  }
  const answer = await post('/v1/auth/restore', { credential: responseJson });
  if (answer.ok && answer.data?.sessionToken) {
    markChecked();
    return answer.data;
  }
  if (answer.status === 401) await clearVault();
  if (answer.status === 401 || (answer.status === 400 && answer.data?.error === 'invalid_credential')) markChecked();
  return null;
}

const retryAfter = (days: number): boolean => writeLocalText(retryKey, String(Date.now() + days * day));

async function register(account: string): Promise<void> {
  if (readLocalText(syncedKey) === account || Date.now() < Number(readLocalText(retryKey))) return;
  const options = await askForOptions('/v1/account/restore-key/options', true);
  if (!options) return;
  const { status, responseJson } = await askVault('create', options);
  if (status !== 'key' || !responseJson) {
    retryAfter(status === 'unavailable' ? 30 : 1);
    return;
  }
  const answer = await post('/v1/account/restore-key', { credential: responseJson }, true);
  if (answer.ok) {
    writeLocalText(syncedKey, account);
    writeLocalText(retryKey, null);
  } else if (answer.status === 400 || answer.status === 409) {
    await clearVault();
    retryAfter(7);
  }
}

export const restoreKeyManager = {
  /** The service's answer to a sign-in, or null. */
  async signIn(): Promise<AccountAnswer['data']> {
    if (!host().restoreKeys || readLocalText(checkedKey) === '1') return null;
    state.restoring ??= restore().finally(() => {
      state.restoring = undefined;
    });
    return state.restoring;
  },
  /** At every completed sign-in. */
  markChecked,
  /** Gives the service a key for the account, unless it has one. */
  async ensure(account: string): Promise<void> {
    if (!host().restoreKeys || !account) return;
    state.registering ??= register(account).finally(() => {
      state.registering = undefined;
    });
    return state.registering;
  },
  async forget(): Promise<void> {
    writeLocalText(syncedKey, null);
    writeLocalText(retryKey, null);
    await clearVault();
  },
};
