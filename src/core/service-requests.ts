/** What requests to outside services have in common. A service that is busy is no failure of the app. */
import { recordError } from './error-log';
import { errorText } from './error-text';

const busyStatuses = [429, 502, 503, 504];

export const httpError = ({ status }: Pick<Response, 'status'>): Error & { status: number } =>
  Object.assign(new Error(`HTTP ${status}`), { status });

/** Takes an answer, or the error made of one. */
export const isProviderBusy = (answer: unknown): boolean =>
  busyStatuses.includes((answer as { status?: number } | null | undefined)?.status ?? 0);

export function logUnlessBusy(error: unknown, tag: string, kind?: string): void {
  if (isProviderBusy(error)) console.warn(`[${tag}] upstream busy`, errorText(error));
  else recordError(error, tag, kind);
}

/** The parsed answer. `limit` is in milliseconds. */
export async function fetchJsonWithTimeout(url: string | URL, limit: number): Promise<unknown> {
  const response = await fetch(url, { signal: AbortSignal.timeout(limit) });
  if (!response.ok) throw httpError(response);
  return response.json();
}
