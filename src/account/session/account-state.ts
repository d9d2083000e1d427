/** Who is signed in. All open tabs share the items, so they share the session as well: a change of it reaches all. */
import { createListeners } from '../../core/listeners';
import { moduleState } from '../../core/module-state';
import { setDeviceUser } from '../../objects/store/device-user';

export type Session = {
  /** E-mail and call sign stay known after the service has ended the session. */
  email: string | null;
  callsign: string | null;
  sessionToken: string | null;
  /** False for a sign-in that ends with the page. */
  isRemembered: boolean;
};

/**
 * `signed-in`: somebody who wasn't, also at the start of the app, or another user than before. `renewed`: the same user
 * has a new token. `expired`: the service has ended the session.
 */
export type AccountChange = 'signed-in' | 'renewed' | 'expired' | 'signed-out';

const nobody: Session = { email: null, callsign: null, sessionToken: null, isRemembered: false };
const state = moduleState(() => ({ session: nobody, ready: false }));

/** Told of every change, wherever it was made. Whoever loads later asks `isSignedIn` first. */
export const accountListeners = createListeners<[change: AccountChange]>('account-change');

/** A change that follows from the end of a token counts only where that token is held. */
type Message = { session: Session; change: AccountChange; replaced: string | null };
const channel = new BroadcastChannel('quarlith-account');
channel.addEventListener('message', ({ data }: MessageEvent<Message>) => {
  const isForAll = data.change === 'signed-in' || data.change === 'signed-out';
  if (isForAll || data.replaced === sessionToken()) takeSession(data.session, data.change);
});

/** For this tab alone, which has read what another has stored. */
export function takeSession(session: Session, change: AccountChange): void {
  state.session = session;
  if (change !== 'expired') setDeviceUser(userOf(session) ?? '', session.isRemembered);
  accountListeners.tell(change);
  if (change === 'expired') globalThis.window?.dispatchEvent(new Event('quarl:session-expired'));
}

export function changeSession(session: Session, change: AccountChange): void {
  channel.postMessage({ session, change, replaced: sessionToken() } satisfies Message);
  takeSession(session, change);
}

export const endSession = (): void => changeSession(nobody, 'signed-out');

export const currentSession = (): Session => state.session;
export const sessionToken = (): string | null => state.session.sessionToken;
export const isSignedIn = (): boolean => sessionToken() !== null;

/** Tells accounts apart; null when nobody is signed in. */
export const userOf = ({ sessionToken, email }: Session): string | null =>
  sessionToken && (email?.toLowerCase() || 'account');
export const currentUser = (): string | null => userOf(state.session);

/** Set once the stored session has been read. */
export function setAccountReady(): void {
  state.ready = true;
}

export type AccountState = Omit<Session, 'isRemembered'> & { ready: boolean; loggedIn: boolean };

export function getAccountState(): AccountState {
  const { isRemembered: _, ...session } = state.session;
  return { ready: state.ready, loggedIn: isSignedIn(), ...session };
}
