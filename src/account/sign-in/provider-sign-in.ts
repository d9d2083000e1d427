/**
 * Signing in through an outside provider. Its page opens in a window of its own while the app asks the service whether
 * the user has signed in there. Where no window can be opened, the app's page goes to the provider and comes back with a
 * code that is good once.
 */
import { host } from '../../core/host';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { wait } from '../../core/timing';
import { type AccountAnswer, requestAccount } from '../session/account-api';
import type { SignInAnswer } from '../session/session';

export type Provider = { id: string; label: string };
export type ProviderSignInResult = ({ ok: true } & SignInAnswer) | { ok: false; error: string };

/** The provider's page, as far as this page can tell. */
type ProviderWindow = { isClosed(): boolean; close(): void };

const pollPause = 2000; // this and all below in ms
const longestWait = 5 * 60_000;
/** A sign-in that ended as the window closed still counts. */
const graceAfterClosing = 8000;
const requestLimit = 15_000;

/** Bring the code back to the page's address, or why there is none. */
const REDIRECT_PARAM = 'quarl_auth';
const REDIRECT_ERROR_PARAM = 'quarl_auth_error';

const state = moduleState(() => ({ providers: undefined as Provider[] | undefined }));

const failure = (error: unknown): { ok: false; error: string } => ({
  ok: false,
  error: typeof error === 'string' && error ? error : 'sign_in_failed',
});

const isProvider = (entry: Partial<Provider> | null): entry is Provider =>
  typeof entry?.id === 'string' && typeof entry.label === 'string';

/** Empty without an answer; then it is asked for again the next time. */
export async function listProviders(): Promise<Provider[]> {
  if (state.providers) return state.providers;
  const answer = await requestAccount('/v1/auth/oauth/providers', { limit: 8000 }).catch(() => undefined);
  if (!answer?.ok || !answer.data) return [];
  const { providers } = answer.data;
  state.providers = Array.isArray(providers) ? providers.filter(isProvider) : [];
  return state.providers;
}

/** Undefined without an answer. */
const post = (path: string, body: object, token?: string | null): Promise<AccountAnswer | undefined> =>
  requestAccount(`/v1/auth/oauth/${path}`, { method: 'POST', body, token, limit: requestLimit }).catch(() => undefined);

type Start = { ok: true; authorizeUrl: string; pollSecret: unknown } | { ok: false; error: string };

async function start(request: object, token: string | null): Promise<Start> {
  const answer = await post('start', request, token);
  if (!answer) return failure('unreachable');
  const { authorizeUrl, pollSecret, error } = answer.data ?? {};
  const isUsable = answer.ok && typeof authorizeUrl === 'string' && authorizeUrl.startsWith('https://');
  return isUsable ? { ok: true, authorizeUrl, pollSecret } : failure(error);
}

/**
 * Call it in the press itself: browsers open no window later. A token links the provider to the account of that session.
 * `signal` ends the wait when nobody waits any more.
 */
export async function runProviderSignIn(
  provider: string,
  { token = null, signal }: { token?: string | null; signal?: AbortSignal } = {},
): Promise<ProviderSignInResult> {
  const popup = host().kind === 'web' ? openPopup() : null;
  const started = await start({ provider, mode: 'poll' }, token);
  if (!started.ok || typeof started.pollSecret !== 'string' || signal?.aborted) {
    popup?.close();
    return started.ok ? failure(signal?.aborted && 'sign_in_cancelled') : started;
  }
  const page = await showProviderPage(started.authorizeUrl, popup);
  if (!page) return startRedirectFlow(provider, token);
  try {
    return await waitForSignIn(started.pollSecret, page, signal);
  } finally {
    page.close();
  }
}

function openPopup(): Window | null {
  const popup = window.open('', '_blank', 'popup,width=520,height=680');
  if (popup) popup.document.body.textContent = translateText('Loading…');
  return popup;
}

/** Null when no window can be opened. */
async function showProviderPage(address: string, popup: Window | null): Promise<ProviderWindow | null> {
  const { kind, browser } = host();
  if (kind === 'desktop') {
    window.open(address, '_blank', 'noopener'); // the shell doesn't tell when it is closed
    return { isClosed: () => false, close() {} };
  }
  if (browser) return openInAppBrowser(browser, address).catch(() => null);
  if (!popup || popup.closed) return null;
  popup.location.href = address;
  // A provider's page can cut its tie to this one: it then counts as closed while the user types in it.
  return { isClosed: () => popup.closed && document.hasFocus(), close: () => popup.close() };
}

async function openInAppBrowser(
  browser: NonNullable<ReturnType<typeof host>['browser']>,
  url: string,
): Promise<ProviderWindow> {
  let isClosed = false;
  const listener = await browser.addListener('browserFinished', () => {
    isClosed = true;
  });
  const stopListening = () => void listener.remove().catch(() => {});
  await browser.open({ url, presentationStyle: 'popover' }).catch((error) => {
    stopListening();
    throw error;
  });
  return {
    isClosed: () => isClosed,
    close() {
      stopListening();
      browser.close().catch(() => {}); // the user has closed it
    },
  };
}

async function waitForSignIn(
  pollSecret: string,
  page: ProviderWindow,
  signal?: AbortSignal,
): Promise<ProviderSignInResult> {
  const deadline = Date.now() + longestWait;
  let closedAt = Number.POSITIVE_INFINITY;
  let pause = pollPause;
  while (true) {
    await wait(pause);
    if (signal?.aborted) return failure('sign_in_cancelled');
    closedAt = page.isClosed() ? Math.min(closedAt, Date.now()) : Number.POSITIVE_INFINITY;
    const answer = await post('poll', { pollSecret });
    const { status, sessionToken, error } = answer?.data ?? {};
    if (status === 'complete' && sessionToken) return { ...answer?.data, ok: true };
    if (status === 'error') return failure(error);
    if (status === 'expired' || status === 'unknown' || status === 'consumed') return failure('sign_in_expired');
    if (Date.now() >= Math.min(deadline, closedAt + graceAfterClosing)) {
      if (!answer) return failure('unreachable');
      return failure(closedAt < deadline ? 'sign_in_cancelled' : 'sign_in_timeout');
    }
    pause = answer?.status === 429 ? 3 * pollPause : pollPause;
  }
}

/** The mark of a tab that has left for a provider. Whoever comes back without a code has given up. */
const leftKey = 'quarl_auth_left';
const removeMark = (): void => sessionStorage.removeItem(leftKey);

/** The browser can keep the page for the way back, and doesn't start it again. */
function followReturn({ persisted }: PageTransitionEvent): void {
  if (persisted) removeMark();
}

/** Leaves the page. */
export async function startRedirectFlow(provider: string, token: string | null): Promise<ProviderSignInResult> {
  const back = addressWithoutResult();
  back.hash = '';
  const started = await start({ provider, mode: 'redirect', redirectUri: back.href }, token);
  if (!started.ok) return started;
  sessionStorage.setItem(leftKey, '1');
  window.addEventListener('pageshow', followReturn);
  location.assign(started.authorizeUrl);
  return failure('redirecting');
}

function addressWithoutResult(): URL {
  const address = new URL(location.href);
  for (const name of [REDIRECT_PARAM, REDIRECT_ERROR_PARAM]) address.searchParams.delete(name);
  return address;
}

const removeResult = (): void => history.replaceState(history.state, '', addressWithoutResult());

/** What the page's address brings back from a provider, or null. It is removed from there. */
export async function consumeRedirectResult(): Promise<ProviderSignInResult | null> {
  const params = new URLSearchParams(location.search);
  const code = params.get(REDIRECT_PARAM);
  const error = params.get(REDIRECT_ERROR_PARAM);
  if (code === null && error === null) return null;
  removeResult();
  if (error !== null) return failure(error);
  const answer = await post('exchange', { code });
  if (!answer) return failure('unreachable');
  return answer.ok && answer.data ? { ...answer.data, ok: true } : failure(answer.data?.error);
}

/** Only for the tab that has left for it: a stranger's link would sign the user in to the stranger's account. */
export async function consumeOwnRedirectResult(): Promise<ProviderSignInResult | null> {
  const hasLeft = sessionStorage.getItem(leftKey) !== null;
  removeMark();
  if (hasLeft || !new URLSearchParams(location.search).has(REDIRECT_PARAM)) return consumeRedirectResult();
  removeResult();
  return failure('sign_in_expired');
}
