/** Signing in and out, and what keeps a session alive. `account-state.ts` tells who is signed in. */
import { moduleState } from '../../core/module-state';
import { oneTabAtATime } from '../../core/one-tab';
import { setDeviceUser } from '../../objects/store/device-user';
import { callAccountApi, requestAccount } from './account-api';
import { loadAccountRecord, readAccountRecord, removeAccountRecord, saveAccountRecord } from './account-record';
import {
  type AccountChange,
  type AccountState,
  changeSession,
  currentSession,
  currentUser,
  endSession,
  getAccountState,
  isSignedIn,
  type Session,
  sessionToken,
  takeSession,
  userOf,
} from './account-state';
import { restoreKeyManager } from './restore-keys';

export type SignInResult = ({ ok: true } & AccountState) | { ok: false; error: string };

/** `sessionToken` and `user`, as the service answers every kind of sign-in. */
export type SignInAnswer = Record<string, unknown>;

const retryDelay = 30_000; // milliseconds
const state = moduleState(() => ({
  renewal: undefined as Promise<boolean> | undefined,
  retry: undefined as ReturnType<typeof setTimeout> | undefined,
}));

const changeTo = (session: Session): AccountChange => (userOf(session) === currentUser() ? 'renewed' : 'signed-in');

/** Returns false when the answer holds no session. */
export async function completeSignIn(answer: SignInAnswer, isRemembered = true, typedEmail?: string): Promise<boolean> {
  const { sessionToken } = readAccountRecord(answer);
  if (!sessionToken) return false;
  const { email, callsign } = readAccountRecord(answer.user);
  const session = { email: email ?? typedEmail ?? null, callsign, sessionToken, isRemembered };
  // Stored first: who sees that they are signed in may close the page at once.
  await (isRemembered ? saveAccountRecord(session) : removeAccountRecord());
  changeSession(session, changeTo(session));
  restoreKeyManager.markChecked();
  if (isRemembered) void restoreKeyManager.ensure(session.email ?? 'account');
  return true;
}

type Credentials = { email: string; password: string; callsign?: string | null };

async function signIn(path: string, body: Credentials, isRemembered: boolean, refusal: string): Promise<SignInResult> {
  const { ok, status, data } = await callAccountApi(path, { method: 'POST', body });
  if (ok && data && (await completeSignIn(data, isRemembered, body.email))) return { ok, ...getAccountState() };
  // Without a reason, it may be the answer of a proxy, or of a network that asks for a sign-in of its own.
  const isRefused = status >= 400 && status < 500;
  return { ok: false, error: String(data?.error || (isRefused ? refusal : 'unreachable')) };
}

/** Fails without an answer. */
export const signInWithPassword = (email: string, password: string, isRemembered = true): Promise<SignInResult> =>
  signIn('/v1/auth/login', { email, password }, isRemembered, 'invalid_credentials');

/** Fails without an answer. */
export const createAccount = (
  email: string,
  password: string,
  isRemembered = true,
  callsign: string | null = null,
): Promise<SignInResult> => signIn('/v1/auth/register', { email, password, callsign }, isRemembered, 'register_failed');

/**
 * For a request that the service refused with 401. Resolves true when there is a new token, which may be another tab's.
 * `refused` is the token of that request. Without an answer, the session stays and is renewed later.
 */
export function renewSession(refused = sessionToken()): Promise<boolean> {
  if (!isSignedIn()) return Promise.resolve(false);
  if (refused !== sessionToken()) return Promise.resolve(true);
  // The service takes a token once: two tabs would end each other's session.
  state.renewal ??= oneTabAtATime('quarlith-account-renewal', refreshSession).finally(() => {
    state.renewal = undefined;
  });
  return state.renewal;
}

async function refreshSession(): Promise<boolean> {
  const session = currentSession();
  const { sessionToken: refused } = session;
  if (!refused) return false;
  if (session.isRemembered && (await takeStoredSession(refused))) return true;

  const body = { sessionToken: refused };
  const answer = await callAccountApi('/v1/auth/refresh', { method: 'POST', body }).catch(() => undefined);
  const { sessionToken: renewed } = readAccountRecord(answer?.data);
  if (answer?.ok && renewed) return takeRenewedToken(session, renewed);
  if (sessionToken() !== refused) return isSignedIn();
  const isRefusal = answer && answer.status >= 400 && answer.status < 500 && ![408, 429].includes(answer.status);
  if (isRefusal) await expireSession();
  else {
    clearTimeout(state.retry);
    state.retry = setTimeout(renewSession, retryDelay, refused);
  }
  return false;
}

/** Another tab has renewed the session, and told so too late or while this one was frozen. */
async function takeStoredSession(refused: string): Promise<boolean> {
  const stored = await loadAccountRecord().catch(() => undefined);
  if (!stored?.sessionToken || stored.sessionToken === refused || sessionToken() !== refused) return false;
  const session = { ...stored, isRemembered: true };
  takeSession(session, changeTo(session));
  return true;
}

/** False when the user has signed out meanwhile. */
async function takeRenewedToken(session: Session, renewed: string): Promise<boolean> {
  const isCurrent = () => sessionToken() === session.sessionToken;
  const next = { ...session, sessionToken: renewed };
  // Stored first: the page may close, and another tab takes what is stored for newer than a token that is refused.
  if (isCurrent() && session.isRemembered) await saveAccountRecord(next, session.sessionToken);
  if (!isCurrent()) {
    void endOnService(renewed);
    return false;
  }
  changeSession(next, 'renewed');
  return true;
}

/** The service has ended the session. E-mail and call sign stay. */
export async function expireSession(): Promise<void> {
  if (!isSignedIn()) return;
  void restoreKeyManager.forget();
  const session = currentSession();
  const next = { ...session, sessionToken: null };
  changeSession(next, 'expired');
  if (session.isRemembered) await saveAccountRecord(next, session.sessionToken);
}

export async function signOutAccount(): Promise<void> {
  const token = sessionToken();
  void restoreKeyManager.forget();
  endSession();
  await removeAccountRecord();
  if (token) void endOnService(token);
}

/** Without an answer, the token ends by itself one day: nobody holds it any more. */
const endOnService = (token: string): Promise<unknown> =>
  requestAccount('/v1/auth/logout', { method: 'POST', body: { sessionToken: token }, keepalive: true }).catch(() => {});

/** At the start of the app, unless somebody has signed in already. */
export async function restoreSession(): Promise<void> {
  const stored = await loadAccountRecord();
  if (isSignedIn()) return;
  if (stored.sessionToken) takeSession({ ...stored, isRemembered: true }, 'signed-in');
  else if (!stored.email) setDeviceUser(''); // nor did the session of somebody run out
}

/** With the device's restore key. Tells whether somebody was signed in by it. */
export async function restoreSignIn(): Promise<boolean> {
  if (isSignedIn()) return false;
  const answer = await restoreKeyManager.signIn();
  if (!answer || isSignedIn() || !(await completeSignIn(answer))) return false;
  window.dispatchEvent(new Event('quarl:restored'));
  return true;
}
