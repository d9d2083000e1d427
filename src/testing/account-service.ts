/**
 * The account service for tests, which needs no network: `answer` makes a response of a request. Tests of modules put
 * `fetch` in place of the global one, journeys call `serveAccount`. Whoever wraps these can hold up, cut or lose requests
 * and answers.
 */
import { createFriends } from './account-friends';

export const accountAddress = 'https://account.test';

type Json = Record<string, unknown>;
type CloudEntry = { id: string; updatedAt: number; data?: Json; deleted?: boolean };

type Account = {
  email: string;
  /** None for who signs in with a provider. */
  password?: string;
  callsign: string | null;
  /** `place` is that of the item's last change among all changes of the account. */
  items: Map<string, { entry: CloudEntry; place: number }>;
  lastPlace: number;
  restoreKey?: string;
};

type Call = { body: Json; query: URLSearchParams; token: string; signal: AbortSignal };
type Answers<C> = Record<string, (call: C) => Json | Response | Promise<Json>>;

const isText = (value: unknown): value is string => typeof value === 'string';
const isAddress = (value: unknown): value is string => isText(value) && /^\S+@\S+\.\S+$/.test(value);

const liveItems = (account?: Account): CloudEntry[] =>
  [...(account?.items.values() ?? [])].map(({ entry }) => entry).filter(({ deleted }) => !deleted);

const refuse = (status: number, error: string) => Response.json({ error }, { status });

export function createAccountService() {
  const accounts: Account[] = [];
  const sessions = new Map<string, { account: Account; endsAt: number }>();
  /** By their secret. */
  const providerSignIns = new Map<string, { redirectUri?: string; linkTo?: Account; account?: Account }>();
  const watchers = new Set<() => void>();
  const answerFriends = createFriends(accounts);
  let secrets = 0;
  const newSecret = (kind: string) => `${kind}-${++secrets}`;

  const findAccount = (email: unknown) =>
    accounts.find((account) => isText(email) && account.email === email.toLowerCase());

  function addAccount(email: string, password?: string, callsign: string | null = null): Account {
    const account = { email: email.toLowerCase(), password, callsign, items: new Map(), lastPlace: 0 };
    accounts.push(account);
    return account;
  }

  function openSession(account: Account): string {
    const token = newSecret('session');
    sessions.set(token, { account, endsAt: Date.now() + service.sessionLife });
    return token;
  }

  const welcome = (account: Account) => ({
    sessionToken: openSession(account),
    user: { email: account.email, callsign: account.callsign },
  });

  const answersToAll: Answers<Call> = {
    'GET /health': () => ({ ok: true }),

    'POST /v1/auth/login'({ body }) {
      const account = findAccount(body.email);
      if (account && !account.password) return refuse(400, 'oauth_account');
      return account && account.password === body.password ? welcome(account) : refuse(401, 'invalid_credentials');
    },
    'POST /v1/auth/register'({ body: { email, password, callsign } }) {
      if (!isAddress(email)) return refuse(400, 'invalid_email');
      if (!isText(password) || password.length < 12) return refuse(400, 'weak_password');
      if (findAccount(email)) return refuse(409, 'email_in_use');
      return welcome(addAccount(email, password, isText(callsign) ? callsign : null));
    },
    'POST /v1/auth/refresh'({ body }) {
      const session = sessions.get(String(body.sessionToken));
      if (!session) return refuse(401, 'invalid_session');
      sessions.delete(String(body.sessionToken));
      return { sessionToken: openSession(session.account) };
    },
    'POST /v1/auth/logout'({ body }) {
      sessions.delete(String(body.sessionToken));
      return {};
    },
    'POST /v1/auth/restore/options': () => ({ options: { challenge: newSecret('challenge') } }),
    'POST /v1/auth/restore'({ body }) {
      const account = accounts.find(({ restoreKey }) => restoreKey && restoreKey === body.credential);
      return account ? welcome(account) : refuse(401, 'unknown_credential');
    },

    'GET /v1/auth/oauth/providers': () => ({ providers: service.providers }),
    'POST /v1/auth/oauth/start'({ body, token }) {
      if (!service.providers.some(({ id }) => id === body.provider)) return refuse(400, 'provider_not_configured');
      const secret = newSecret('flow');
      const redirectUri = body.mode === 'redirect' ? String(body.redirectUri) : undefined;
      providerSignIns.set(secret, { redirectUri, linkTo: sessions.get(token)?.account });
      const authorizeUrl = `${accountAddress}/provider?flow=${secret}`;
      return redirectUri ? { authorizeUrl } : { authorizeUrl, pollSecret: secret };
    },
    'POST /v1/auth/oauth/poll'({ body }) {
      const signIn = providerSignIns.get(String(body.pollSecret));
      if (!signIn?.account) return { status: signIn ? 'pending' : 'unknown' };
      providerSignIns.delete(String(body.pollSecret));
      return { status: 'complete', ...welcome(signIn.account) };
    },
    'POST /v1/auth/oauth/exchange'({ body }) {
      const account = providerSignIns.get(String(body.code))?.account;
      providerSignIns.delete(String(body.code));
      return account ? welcome(account) : refuse(400, 'invalid_or_expired_code');
    },

    'POST /v1/feedback'({ body }) {
      if (!isText(body.message) || !body.message.trim()) return refuse(400, 'empty_message');
      if (body.message.length > 5000) return refuse(400, 'message_too_long');
      if (body.email !== undefined && !isAddress(body.email)) return refuse(400, 'bad_email');
      if (isText(body.diag) && body.diag.length > 500) return refuse(400, 'diag_too_long');
      service.feedback.push(body);
      return {};
    },
  };

  const answersToUsers: Answers<Call & { account: Account }> = {
    'GET /v1/account/me': ({ account: { email, callsign } }) => ({ email, callsign, avatarUrl: null }),
    'POST /v1/account/restore-key/options': () => ({ options: { challenge: newSecret('challenge') } }),
    'POST /v1/account/restore-key'({ account, body }) {
      account.restoreKey = String(body.credential);
      return {};
    },

    'GET /v1/sync/items'({ account, query }) {
      const since = Number(query.get('since'));
      const news = [...account.items.values()].filter(({ place }) => place > since).sort((a, b) => a.place - b.place);
      const page = news.slice(0, service.pageSize);
      return {
        items: page.map(({ entry }) => entry),
        cursor: String(page.at(-1)?.place ?? since),
        more: news.length > page.length,
      };
    },
    'POST /v1/sync/items'({ account, body }) {
      if (!Array.isArray(body.items) || body.items.length > 100) return refuse(400, 'invalid_items');
      const results = body.items.map((entry) => ({ id: entry?.id, ...keep(account, entry) }));
      for (const look of watchers) look();
      return { results };
    },
    async 'GET /v1/sync/items/watch'({ account, query, signal }) {
      const hasMoved = () => account.lastPlace > Number(query.get('since'));
      if (!hasMoved()) await waitUntil(hasMoved, 1000 * Number(query.get('wait')), signal);
      return { changed: hasMoved() };
    },
  };

  /** The newer copy of an item stays, and of two with the same time the first. */
  function keep(account: Account, entry: CloudEntry): Json {
    if (!isText(entry?.id) || !Number.isFinite(entry.updatedAt) || !(entry.deleted || entry.data)) {
      return { ok: false, error: 'invalid_item' };
    }
    const held = account.items.get(entry.id);
    if (held && JSON.stringify(held.entry) === JSON.stringify(entry)) return { ok: true };
    if (held && held.entry.updatedAt >= entry.updatedAt) return { ok: true, stale: true };

    const isNew = !entry.deleted && (!held || held.entry.deleted);
    if (isNew && liveItems(account).length >= service.quota) return { ok: false, error: 'quota' };
    account.items.set(entry.id, { entry, place: ++account.lastPlace });
    return { ok: true };
  }

  const waitUntil = (hasCome: () => boolean, limit: number, signal: AbortSignal) =>
    new Promise<void>((resolve) => {
      const end = () => {
        clearTimeout(timer);
        watchers.delete(look);
        resolve();
      };
      const look = () => hasCome() && end();
      const timer = setTimeout(end, limit);
      watchers.add(look);
      signal.addEventListener('abort', end);
    });

  async function answer(request: Request): Promise<Response> {
    const { pathname, searchParams: query } = new URL(request.url);
    const text = await request.text();
    const body: Json = text ? JSON.parse(text) : {};
    const token = request.headers.get('authorization')?.replace('Bearer ', '') ?? '';
    service.requests.push({ method: request.method, path: pathname, token, body });

    const name = `${request.method} ${pathname}`;
    const call = { body, query, token, signal: request.signal };
    const session = sessions.get(token);
    let answered: Json | Response | undefined;
    if (Object.hasOwn(answersToAll, name)) answered = await answersToAll[name](call);
    else if (!session || session.endsAt <= Date.now()) return refuse(401, 'unauthorized');
    else if (Object.hasOwn(answersToUsers, name)) {
      answered = await answersToUsers[name]({ ...call, account: session.account });
    } else answered = answerFriends(session.account, name, body) ?? refuse(404, 'not_found');
    return answered instanceof Response ? answered : Response.json(answered);
  }

  const service = {
    /** All that were received. */
    requests: [] as { method: string; path: string; token: string; body: Json }[],
    feedback: [] as Json[],
    providers: [] as { id: string; label: string }[],
    /** How many items an account can hold. */
    quota: Number.POSITIVE_INFINITY,
    /** How many changes of items one answer has. */
    pageSize: 100,
    /** In ms, for new sessions. */
    sessionLife: Number.POSITIVE_INFINITY,

    /** Opens a session, in a new account if the address has none. */
    signIn(email: string, { password, callsign }: { password?: string; callsign?: string } = {}): string {
      return openSession(findAccount(email) ?? addAccount(email, password, callsign));
    },
    /** Their tokens are refused, but can be renewed. */
    endSessions(): void {
      for (const session of sessions.values()) session.endsAt = 0;
    },
    /** Nor can they be renewed. */
    revokeSessions: (): void => sessions.clear(),
    /** What the account holds now, without what was deleted. */
    itemsOf: (email: string): CloudEntry[] => liveItems(findAccount(email)),
    /** What the user does on a provider's page. Gives the address to which the page then leads, if any. */
    signInAtProvider(authorizeUrl: string, email: string): string | undefined {
      const secret = new URL(authorizeUrl).searchParams.get('flow') ?? '';
      const signIn = providerSignIns.get(secret);
      if (!signIn) return undefined;
      signIn.account = signIn.linkTo ?? findAccount(email) ?? addAccount(email);
      if (!signIn.redirectUri) return undefined;
      const back = new URL(signIn.redirectUri);
      back.searchParams.set('quarl_auth', secret);
      return back.href;
    },

    answer,
    /** An aborted request throws, as with the network. */
    async fetch(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
      const request = new Request(input, init);
      request.signal.throwIfAborted();
      const response = await answer(request);
      request.signal.throwIfAborted();
      return response;
    },
  };

  return service;
}

export type AccountService = ReturnType<typeof createAccountService>;
