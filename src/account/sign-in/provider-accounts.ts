/** What a provider's answer does to the session. */
import { recordError } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { currentSession, currentUser, getAccountState, isSignedIn } from '../session/account-state';
import { completeSignIn, type SignInResult } from '../session/session';
import { consumeOwnRedirectResult, type ProviderSignInResult, runProviderSignIn } from './provider-sign-in';

const state = moduleState(() => ({ pendingError: null as string | null }));

/** Why a sign-in failed that went through a provider's page. The first screen that asks shows it. */
export function takePendingAuthError(): string | null {
  const { pendingError } = state;
  state.pendingError = null;
  return pendingError;
}

async function complete(result: ProviderSignInResult, isRemembered = true): Promise<SignInResult> {
  if (!result.ok) return { ok: false, error: String(result.error) };
  return (await completeSignIn(result, isRemembered))
    ? { ok: true, ...getAccountState() }
    : { ok: false, error: 'sign_in_failed' };
}

/** Call it in the press itself. */
export const signInWithProvider = async (
  provider: string,
  isRemembered = true,
  signal?: AbortSignal,
): Promise<SignInResult> => complete(await runProviderSignIn(provider, { signal }), isRemembered);

/** Lets the user who is signed in use the provider as well. Call it in the press itself. */
export async function linkProvider(provider: string): Promise<SignInResult> {
  const user = currentUser();
  if (!isSignedIn()) return { ok: false, error: 'not_signed_in' };
  const result = await runProviderSignIn(provider, { token: currentSession().sessionToken });
  if (currentUser() !== user) return { ok: false, error: 'not_signed_in' };
  return complete(result.ok ? { ...result, user: currentSession() } : result);
}

/** Null when the page hasn't come from a provider. */
export async function finishProviderRedirect(): Promise<SignInResult | null> {
  try {
    const answer = await consumeOwnRedirectResult();
    const result = answer && (await complete(answer));
    if (result && !result.ok) state.pendingError = result.error;
    return result;
  } catch (error) {
    recordError(error, 'provider-redirect');
    state.pendingError = 'sign_in_failed';
    return { ok: false, error: 'sign_in_failed' };
  }
}
