/** What requests to outside services have in common. A service that is busy is no failure of the app. */
import { recordError } from './error-log';
import { errorText } from './error-text';
import { anySignal } from './older-browsers';

const busyStatuses = [429, 502, 503, 504];

type Status = { status: number; statusText?: string };

export const httpError = ({ status, statusText }: Status, service = 'HTTP'): Error & Status =>
  Object.assign(new Error(`${service} ${status}`), { status, statusText });

/** Takes an answer, or the error made of one. Without a network, the service worker answers in place of the service. */
export function isProviderBusy(answer: unknown): boolean {
  const { status = 0, statusText } = (answer ?? {}) as Partial<Status>;
  return busyStatuses.includes(status) && statusText !== 'Offline';
}

/** No answer at all. The browser doesn't say whether the network failed or the service refuses other sites. */
export const isUnreachable = (error: unknown): boolean =>
  error instanceof TypeError || (error as Partial<Status> | undefined)?.statusText === 'Offline';

export function logUnlessBusy(error: unknown, tag: string, kind?: string): void {
  if (isProviderBusy(error)) console.warn(`[${tag}] upstream busy`, errorText(error));
  else recordError(error, tag, kind);
}

/** How long to leave a service alone that has failed again, in ms: longer each time. */
export const longerPause = (previous: number): number => Math.min(Math.max(2 * previous, 60_000), 600_000);

/** Services leave a number out, or give null or an empty text: not a number then. */
export const readNumber = (value: unknown): number => (value === null || value === '' ? Number.NaN : Number(value));

/** The parsed answer. `limit` is in milliseconds; a signal in the request ends it sooner. */
export async function fetchJsonWithTimeout(
  url: string | URL,
  limit: number,
  request: RequestInit = {},
): Promise<unknown> {
  const response = await fetch(url, { ...request, signal: anySignal(request.signal, AbortSignal.timeout(limit)) });
  if (!response.ok) throw httpError(response);
  return response.json();
}
