/**
 * Requests to the map providers. Their addresses hold the user's key: they are never cached, and never quoted in an
 * error. A provider that says it is busy gets no request for a while, whichever tile asks.
 */
import { moduleState } from '../../core/module-state';
import { anySignal } from '../../core/older-browsers';
import { currentMap } from '../map-view';
import { recordFailedTile } from '../renderer/failed-tiles';

const timeLimit = 30_000;
const longestPause = 30_000;
const busyStatuses = [429, 502, 503, 504];

/** The provider can't be reached or is busy: it may well answer later. */
export class TileProviderBusyError extends Error {
  readonly transient = true;
  constructor(
    name: string,
    readonly status: number,
  ) {
    super(`${name} is limiting requests (HTTP ${status}), some tiles may be missing`);
  }
}

const state = moduleState(() => ({
  /** In ms since the epoch. */
  notBefore: new Map<string, number>(),
  running: new Map<string, Promise<unknown>>(),
  noticedAt: new Map<string, number>(),
}));

export const isAbort = (error: unknown): boolean => (error as Partial<Error> | null)?.name === 'AbortError';

export const isTransient = (error: unknown): boolean => (error as { transient?: boolean } | null)?.transient === true;

/** Many tiles fail together: each subject gets one notice a minute. */
export function mayNotify(subject: string): boolean {
  if (Date.now() < (state.noticedAt.get(subject) ?? 0) + 60_000) return false;
  state.noticedAt.set(subject, Date.now());
  return true;
}

/** Several tiles that need the same thing share one request for it, which no tile's end aborts. */
export function shareRequest<Result>(name: string, run: () => Promise<Result>): Promise<Result> {
  const running = state.running.get(name) as Promise<Result> | undefined;
  if (running) return running;
  const request = run().finally(() => state.running.delete(name));
  state.running.set(name, request);
  return request;
}

export async function requestProvider(url: string, options: RequestInit = {}): Promise<Response> {
  const limit = AbortSignal.timeout(timeLimit);
  const signal = anySignal(options.signal, limit);
  try {
    return await fetch(url, { ...options, signal, cache: 'no-store' });
  } catch (error) {
    if (error instanceof Error && error.message.includes('://')) throw new Error('The tile address is not valid');
    throw error;
  }
}

function pause(ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const abort = () => {
      clearTimeout(timer);
      reject(new DOMException('Aborted', 'AbortError'));
    };
    const timer = setTimeout(() => {
      signal?.removeEventListener('abort', abort);
      resolve();
    }, ms);
    if (signal?.aborted) abort();
    else signal?.addEventListener('abort', abort, { once: true });
  });
}

export async function waitForProvider(provider: string, signal?: AbortSignal): Promise<void> {
  const remaining = () => (state.notBefore.get(provider) ?? 0) - Date.now();
  while (remaining() > 0) await pause(remaining(), signal);
}

export function deferProvider(provider: string, ms: number): void {
  state.notBefore.set(provider, Math.max(state.notBefore.get(provider) ?? 0, Date.now() + ms));
}

/** `Retry-After` holds seconds or a date. */
export function busyRetryDelayMs(response: Response, attempt: number): number {
  const header = response.headers.get('Retry-After')?.trim();
  const asked = header ? Number(header) * 1000 : Number.NaN;
  const delay = Number.isNaN(asked) ? Date.parse(header ?? '') - Date.now() : asked;
  return Math.min(Math.max(Number.isNaN(delay) ? 1000 * 2 ** attempt : delay, 0), longestPause);
}

export type TileRequest = {
  provider: string;
  /** For the user. */
  providerName: string;
  signal?: AbortSignal;
  /** The tile's address, and how to void the session or address that it was made with, if a new one can be had. */
  locate(): Promise<{ url: string; renew?: () => void }>;
  /** The statuses that say that a session has ended. */
  refusals: number[];
  request?: typeof requestProvider;
  describeFailure(status: number): Error;
};

/** A tile that the provider doesn't have is empty. */
export async function fetchProviderTile(request: TileRequest): Promise<ArrayBuffer> {
  const { provider, signal } = request;
  const ask = request.request ?? requestProvider;
  let isRenewed = false;
  for (let attempt = 0; ; attempt++) {
    await waitForProvider(provider, signal);
    const { url, renew } = await request.locate();
    const response = await ask(url, { signal });
    if (response.ok) return response.arrayBuffer();
    if (response.status === 404) return new ArrayBuffer(0);
    if (renew && !isRenewed && request.refusals.includes(response.status)) {
      isRenewed = true;
      renew();
    } else if (busyStatuses.includes(response.status)) {
      deferProvider(provider, busyRetryDelayMs(response, attempt));
      if (attempt > 2) throw new TileProviderBusyError(request.providerName, response.status);
    } else {
      throw request.describeFailure(response.status);
    }
  }
}

const tilePlace = /(\d+)\/(\d+)\/(\d+)$/;

/** The map draws a failed tile as an empty one and is content: it is noted to be asked for again. */
export async function noteFailure(tileUrl: string, fetching: Promise<ArrayBuffer>): Promise<ArrayBuffer> {
  try {
    return await fetching;
  } catch (error) {
    if (!isAbort(error)) noteGap(tileUrl);
    throw error;
  }
}

function noteGap(tileUrl: string): void {
  const [z, x, y] = (tileUrl.match(tilePlace) ?? []).slice(1).map(Number);
  const template = tileUrl.replace(tilePlace, '{z}/{x}/{y}');
  for (const [id, source] of Object.entries(currentMap()?.getStyle()?.sources ?? {})) {
    if (source.type === 'raster' && source.tiles?.includes(template)) recordFailedTile(id, { z, x, y });
  }
}
