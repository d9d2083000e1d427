import { beforeEach, expect, test, vi } from 'vitest';
import { services } from '../../core/services';
import { accountRecordKey, kvStore } from '../../core/storage/key-value-store';
import { eventually } from '../../testing/eventually';
import { accountListeners, getAccountState, isSignedIn, sessionToken } from './account-state';
import { createAccount, renewSession, restoreSession, signInWithPassword, signOutAccount } from './session';

const user = { email: 'ana@example.org', callsign: null };
const stored = () => kvStore.getItem<{ sessionToken: string | null }>(accountRecordKey);

/** The service's next answers, in turn. */
const answers: (() => Response | Promise<Response>)[] = [];
const answer = (data: unknown, status = 200) => answers.push(() => Response.json(data, { status }));
const requests: string[] = [];

beforeEach(async () => {
  services.account = 'https://account.test';
  answers.length = 0;
  requests.length = 0;
  await kvStore.removeItem(accountRecordKey);
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
    requests.push(`${new URL(address).pathname} ${body}`);
    return answers.shift()?.() ?? Response.json({});
  });
});

async function signIn(token = 'T1', isRemembered = true): Promise<void> {
  answer({ sessionToken: token, user });
  expect(await signInWithPassword('ana@example.org', 'a long password', isRemembered)).toMatchObject({ ok: true });
}

/** What another tab says. */
const tellTabs = (message: unknown) => new BroadcastChannel('quarlith-account').postMessage(message);

test('a sign-in lasts until the user signs out, and then nothing holds its token', async () => {
  await signIn();
  expect(await stored()).toEqual({ ...user, sessionToken: 'T1' });
  await signOutAccount();
  expect(getAccountState()).toMatchObject({ loggedIn: false, email: null, sessionToken: null });
  expect(await stored()).toBeNull();
  expect(requests.at(-1)).toBe('/v1/auth/logout {"sessionToken":"T1"}');
});

test('a sign-in that is not to be remembered leaves nothing, also after it was renewed', async () => {
  await signIn('T1', false);
  answer({ sessionToken: 'T2' });
  expect(await renewSession()).toBe(true);
  expect(sessionToken()).toBe('T2');
  answer({ error: 'ended' }, 401);
  expect(await renewSession()).toBe(false);
  expect(await stored()).toBeNull();
});

test.each([
  ['a refusal without a reason', {}, 401, 'register_failed'],
  ['a refusal', { error: 'email_in_use' }, 409, 'email_in_use'],
  ['a proxy that fails', '<html>', 502, 'unreachable'],
  ['a network that asks for a sign-in of its own', '<html>', 200, 'unreachable'],
])('%s signs nobody in', async (_, data, status, error) => {
  answer(data, status);
  expect(await createAccount('ana@example.org', 'a long password')).toEqual({ ok: false, error });
  expect(isSignedIn()).toBe(false);
});

test('only a refusal by the service ends the session; a lost connection does not', async () => {
  const changes: string[] = [];
  accountListeners.add((change) => changes.push(change));
  await signIn();
  answers.push(() => Promise.reject(new TypeError('Failed to fetch')));
  expect(await renewSession()).toBe(false);
  expect(isSignedIn()).toBe(true);

  answer({ error: 'ended' }, 401);
  expect(await renewSession()).toBe(false);
  expect(getAccountState()).toMatchObject({ loggedIn: false, email: user.email });
  expect(await stored()).toEqual({ ...user, sessionToken: null });
  expect(changes).toEqual(['signed-in', 'expired']);
});

test('a token that another tab has renewed is taken over', async () => {
  await signIn();
  await kvStore.setItem(accountRecordKey, { ...user, sessionToken: 'T2' });
  expect(await renewSession('T1')).toBe(true);
  expect(sessionToken()).toBe('T2');
  expect(await renewSession('T1')).toBe(true); // a second request that was refused with the old one
  expect(requests).toHaveLength(1);
});

test('a renewal that ends after the user has signed out in another tab does not count', async () => {
  await signIn();
  let answerRenewal = (_: Response): void => {};
  answers.push(() => new Promise((resolve) => (answerRenewal = resolve)));
  const renewal = renewSession();
  await expect.poll(() => requests.length).toBe(2);
  await kvStore.removeItem(accountRecordKey);
  tellTabs({ session: { email: null, callsign: null, sessionToken: null }, change: 'signed-out', replaced: 'T1' });
  await expect.poll(isSignedIn).toBe(false);
  answerRenewal(Response.json({ sessionToken: 'T2' }));
  expect(await renewal).toBe(false);
  expect(await stored()).toBeNull();
  await eventually(() => expect(requests.at(-1)).toBe('/v1/auth/logout {"sessionToken":"T2"}'));
});

test('a renewed token is stored when others hear of it, and nobody has it who signs out in between', async () => {
  const known: unknown[] = [];
  accountListeners.add((change) => change === 'renewed' && known.push(stored()));
  await signIn();
  answer({ sessionToken: 'T2' });
  expect(await renewSession()).toBe(true);
  expect(await Promise.all(known)).toEqual([{ ...user, sessionToken: 'T2' }]);

  answer({ sessionToken: 'T3' });
  const { runStep } = kvStore;
  vi.spyOn(kvStore, 'runStep').mockImplementationOnce(async (...step) => {
    await runStep(...step);
    await signOutAccount();
  });
  expect(await renewSession()).toBe(false);
  expect([isSignedIn(), await stored(), known.length]).toEqual([false, null, 1]);
  await eventually(() => expect(requests.at(-1)).toBe('/v1/auth/logout {"sessionToken":"T3"}'));
});

test('the stored session does not replace a sign-in that was quicker', async () => {
  await kvStore.setItem(accountRecordKey, { email: 'tom@example.org', callsign: null, sessionToken: 'old' });
  const restoring = restoreSession();
  await Promise.all([signIn(), restoring]);
  expect(getAccountState()).toMatchObject({ email: user.email, sessionToken: 'T1' });
});
