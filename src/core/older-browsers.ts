/** What phones and long-lived browsers from before autumn 2024 lack, and the app needs. */

/** Null when it is no address, as `URL.parse` has it. */
export function parseUrl(address: string, base?: string): URL | null {
  try {
    return new URL(address, base);
  } catch {
    return null; // which is the answer
  }
}

/** Aborts with the first of them, as `AbortSignal.any` does. */
export function anySignal(...given: (AbortSignal | null | undefined)[]): AbortSignal {
  const signals = given.filter((signal) => signal != null);
  if ('any' in AbortSignal) return AbortSignal.any(signals);
  const first = new AbortController();
  for (const signal of signals) {
    const abort = (): void => first.abort(signal.reason);
    if (signal.aborted) abort();
    signal.addEventListener('abort', abort, { signal: first.signal });
  }
  return first.signal;
}

/** Whether the element has a place on the page, in sight or not, as `checkVisibility` tells. */
export const isDisplayed = (element: Element): boolean => element.getClientRects().length > 0;
