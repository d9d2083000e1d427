/*
 * Runs the provider sign-in against an in-memory account service, with fake timers in place of
 * real waiting. The tests steer two shared objects, one for the provider's window and one for the
 * focus of the app's page, and move the clock to see how the polling reacts. The last test leaves
 * the window aside and follows the redirect through the page's address and the tab's mark.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { services } from '../../core/services';
import { accountAddress, createAccountService } from '../../testing/account-service';
import { consumeOwnRedirectResult, listProviders, runProviderSignIn, startRedirectFlow } from './provider-sign-in';

let service: ReturnType<typeof createAccountService>;
/**
 * The body is there because the app writes a loading text into it before it knows the provider's
 * address.
 */
const popup = { closed: false, close: vi.fn(), location: { href: '' }, document: { body: {} } };
/**
 * A closed window counts as closed only while the app's page has the focus, so the tests set both.
 */
const page = { hasFocus: false };

beforeEach(() => {
  // The pauses and the deadlines must follow the same clock, so the timers are faked before a
  // sign-in starts.
  vi.useFakeTimers();
  service = createAccountService();
  service.providers.push({ id: 'google', label: 'Google' });
  services.account = accountAddress;
  Object.assign(popup, { closed: false, location: { href: '' } });
  page.hasFocus = false;
  vi.stubGlobal('fetch', vi.fn(service.fetch));
  vi.stubGlobal('window', { open: () => popup });
  vi.stubGlobal('document', { hasFocus: () => page.hasFocus });
});

/**
 * Reads the window's address when called, so the sign-in must already have sent the window there.
 */
const signInAtProvider = () => service.signInAtProvider(popup.location.href, 'ana@example.org');

/** What has become of the sign-in after so many seconds. */
async function after(seconds: number, signIn: Promise<unknown>): Promise<unknown> {
  await vi.advanceTimersByTimeAsync(seconds * 1000);
  // A settled sign-in wins the race because it is listed first; otherwise the text "waiting" comes
  // out.
  return Promise.race([signIn, Promise.resolve('waiting')]);
}

test('a window that the user has closed ends the sign-in, unless it was done just before', async () => {
  const cancelled = runProviderSignIn('google');
  expect(await after(3, cancelled)).toBe('waiting');
  Object.assign(popup, { closed: true });
  page.hasFocus = true;
  // Polls run every 2 seconds. The one at 4 seconds sees the window closed, so the grace of 8
  // seconds lasts until 12; at 9 the sign-in still waits, and at 14 it has been given up.
  expect(await after(6, cancelled)).toBe('waiting');
  expect(await after(5, cancelled)).toEqual({ ok: false, error: 'sign_in_cancelled' });

  popup.closed = false;
  const late = runProviderSignIn('google');
  await after(1, late);
  popup.closed = true;
  await after(5, late);
  signInAtProvider();
  // Closing is noticed at 2 seconds and the user is done at 6, so the poll at 8 still falls within
  // the grace that ends at 10.
  expect(await after(2, late)).toMatchObject({ ok: true, user: { email: 'ana@example.org' } });
});

test('a provider’s page that seems closed while the user types in it is waited for', async () => {
  const signIn = runProviderSignIn('google');
  await after(1, signIn);
  popup.closed = true;
  // Without focus on the app's page the closing is not believed, so even 120 seconds don't start
  // the 8 seconds of grace.
  expect(await after(120, signIn)).toBe('waiting');
  signInAtProvider();
  expect(await after(2, signIn)).toMatchObject({ ok: true });
});

test('nobody waits longer than five minutes, or for a screen that has gone', async () => {
  expect(await after(303, runProviderSignIn('google'))).toEqual({ ok: false, error: 'sign_in_timeout' });

  const end = new AbortController();
  const signIn = runProviderSignIn('google', { signal: end.signal });
  await after(3, signIn);
  end.abort();
  // The signal is looked at after each pause: an abort at 3 seconds takes effect at 4.
  expect(await after(2, signIn)).toEqual({ ok: false, error: 'sign_in_cancelled' });
  expect(popup.close).toHaveBeenCalled();
});

test('only a secure page of a provider is opened', async () => {
  vi.mocked(fetch).mockImplementation(async () =>
    Response.json({ authorizeUrl: 'javascript:alert(1)', pollSecret: 'secret' }),
  );
  expect(await after(0, runProviderSignIn('google'))).toEqual({ ok: false, error: 'sign_in_failed' });
  expect(popup.location.href).toBe('');
});

test('a list of providers that could not be loaded is asked for again', async () => {
  vi.mocked(fetch).mockRejectedValueOnce(new TypeError('Failed to fetch'));
  expect(await listProviders()).toEqual([]);
  expect(await listProviders()).toEqual([{ id: 'google', label: 'Google' }]);
  await listProviders();
  // The failed load is not kept, so the second call fetches again; the third is answered from
  // memory.
  expect(fetch).toHaveBeenCalledTimes(2);
});

test.each([
  ['with a new start', () => consumeOwnRedirectResult()],
  [
    'to the page that the browser had kept',
    () => window.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true })),
  ],
])('who leaves for a provider and comes back %s can’t be signed in by a stranger’s link', async (_, comeBack) => {
  const marks = new Map<string, string>();
  // The redirect listens for pageshow, so window has to be a real event target here.
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('history', { replaceState() {} });
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => marks.get(key) ?? null,
    setItem: (key: string, text: string) => marks.set(key, text),
    removeItem: (key: string) => marks.delete(key),
  });
  const assign = vi.fn();
  const goTo = (address: string) => vi.stubGlobal('location', Object.assign(new URL(address), { assign }));
  // Sets the tab's mark on the way out and returns the link with which the provider would send the
  // user back.
  const leave = async () => {
    goTo('https://app.test/');
    await startRedirectFlow('google', null);
    return service.signInAtProvider(assign.mock.lastCall?.[0], 'ana@example.org') as string;
  };

  goTo(await leave());
  expect(await consumeOwnRedirectResult()).toMatchObject({ ok: true });
  const link = await leave();
  // Either way of coming back without a code removes the mark. The link opened next is then
  // refused, although its code has not been used.
  await comeBack();
  goTo(link);
  expect(await consumeOwnRedirectResult()).toEqual({ ok: false, error: 'sign_in_expired' });
});
