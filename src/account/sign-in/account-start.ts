/** What the start of the app does for the account: it finishes a sign-in that went through a provider's page, or takes up the stored one. */
import { attempt } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import {
  type AccountState,
  currentSession,
  getAccountState,
  isSignedIn,
  setAccountReady,
} from '../session/account-state';
import { restoreKeyManager } from '../session/restore-keys';
import { restoreSession } from '../session/session';
import { finishProviderRedirect } from './provider-accounts';

/** The credential store is slow on some devices, and the map is still loading. */
const restoreKeyDelay = 6000; // milliseconds

const state = moduleState(() => ({ started: undefined as Promise<AccountState> | undefined }));

/** Once for each page; whoever needs to know who is signed in waits for it. */
export function initAccount(): Promise<AccountState> {
  state.started ??= start();
  return state.started;
}

async function start(): Promise<AccountState> {
  await finishProviderRedirect();
  await attempt('account-restore', restoreSession);
  setAccountReady();
  if (isSignedIn()) setTimeout(ensureRestoreKey, restoreKeyDelay);
  return getAccountState();
}

function ensureRestoreKey(): void {
  if (isSignedIn()) void restoreKeyManager.ensure(currentSession().email ?? 'account');
}
