/** Requests of one user to the service. A token that it has refused is never sent again. */
import { type AccountAnswer, requestAccount } from '../session/account-api';

export type SyncSession = { user: string; token: string };

type SyncRequestOptions = { method?: string; body?: object; limit?: number; signal?: AbortSignal };
/** Fails with `signed_out` once the user is another one, so that nothing gets into a stranger's account. */
export type SyncRequest = (user: string, path: string, options?: SyncRequestOptions) => Promise<Answer>;
type Answer = NonNullable<AccountAnswer['data']>;

const longestRequest = 20_000; // milliseconds

export const signedOut = (): Error => new Error('signed_out');

export function createSyncRequests(session: () => SyncSession | null, onUnauthorized: (token: string) => void) {
  let refused: string | undefined;

  /** Null while nobody is signed in, and after a refusal until there is a new token. */
  function currentSession(): SyncSession | null {
    const current = session();
    return current && current.token !== refused ? current : null;
  }

  const syncRequest: SyncRequest = async (user, path, { limit = longestRequest, ...options } = {}) => {
    const current = currentSession();
    if (current?.user !== user) throw signedOut();
    const { ok, status, data } = await requestAccount(path, { ...options, limit, token: current.token });
    if (status === 401) {
      refused = current.token;
      onUnauthorized(current.token);
      throw signedOut();
    }
    if (!ok) throw new Error(typeof data?.error === 'string' ? data.error : `http_${status}`);
    if (session()?.user !== user) throw signedOut();
    return data ?? {};
  };

  return { currentSession, syncRequest };
}
