/** Asks the Overpass servers for the points of several styles in one box, and puts what is new into their stores. */
import { errorText } from '../../core/error-text';
import { moduleState } from '../../core/module-state';
import { fetchJsonWithTimeout, isProviderBusy } from '../../core/service-requests';
import { services } from '../../core/services';
import { type OverpassElement, type OverpassStyleKey, overpassStyles } from './overpass-styles';
import { addPoiFeatures } from './poi-store';
import { refreshOverpassSource } from './poi-view';

/** Where the next request begins: the servers share the work. */
const state = moduleState(() => ({ overpassServerCursor: 0 }));

/** The server ends its own work after the time-out, and then has some time for the answer. */
const extraTime = 8; // s
const longestWait = 30_000; // ms

type Options = {
  /** In seconds. */
  timeout?: number;
  /** How many servers are tried. */
  maxHosts?: number;
  signal?: AbortSignal;
};
type OverpassResult = {
  ok: boolean;
  added: number;
  busy: boolean;
  /** The styles that have more in this box than the server sends at once. */
  cutOff?: OverpassStyleKey[];
};

/** A marker tells in the answer which style the elements behind it belong to. */
const writeRequest = (styles: readonly OverpassStyleKey[], box: string, timeout: number): string =>
  `[out:json][timeout:${timeout}];${styles
    .map((style) => `make qlkey k="${style}";out;${overpassStyles[style].query(box)}`)
    .join('')}`;

export async function overpassQuery(
  styles: readonly OverpassStyleKey[],
  box: string,
  { timeout = 25, maxHosts = 6, signal }: Options = {},
): Promise<OverpassResult> {
  if (styles.length === 0) return { ok: true, added: 0, busy: false };
  const servers = takeServers(maxHosts);
  const body = `data=${encodeURIComponent(writeRequest(styles, box, timeout))}`;
  const limit = Math.min((timeout + extraTime) * 1000, longestWait);
  let busy = false;
  for (const server of servers) {
    if (signal?.aborted) break;
    try {
      const elements = await askServer(server, { body, signal }, limit);
      return { ok: true, busy: false, ...storeElements(styles, elements) };
    } catch (error) {
      console.warn('[overpass]', server, errorText(error));
      busy ||= isProviderBusy(error) || (error as Error).name === 'TimeoutError';
    }
  }
  return { ok: false, added: 0, busy };
}

function takeServers(maxHosts: number): string[] {
  const { overpassServers } = services;
  const start = state.overpassServerCursor;
  state.overpassServerCursor = (start + 1) % Math.max(1, overpassServers.length);
  return [...overpassServers.slice(start), ...overpassServers.slice(0, start)].slice(0, Math.max(1, maxHosts));
}

async function askServer(server: string, request: RequestInit, limit: number): Promise<OverpassElement[]> {
  const answer = (await fetchJsonWithTimeout(server, limit, {
    ...request,
    method: 'POST',
    headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
  })) as { elements?: OverpassElement[]; remark?: unknown } | null;
  // A server that ran out of time or memory says so in an answer that looks complete.
  if (/runtime error/i.test(String(answer?.remark ?? ''))) {
    throw Object.assign(new Error(String(answer?.remark)), { status: 503 });
  }
  if (!Array.isArray(answer?.elements)) throw new Error('no Overpass answer');
  return answer.elements;
}

function storeElements(styles: readonly OverpassStyleKey[], elements: readonly OverpassElement[]) {
  const found = new Map(styles.map((style) => [style as string, [] as OverpassElement[]]));
  let current: OverpassElement[] | undefined;
  for (const element of elements) {
    if (element?.type === 'qlkey') current = found.get(element.tags?.k ?? '');
    else if (element) current?.push(element);
  }
  let total = 0;
  for (const style of styles) {
    const added = addPoiFeatures(style, overpassStyles[style].toFeatures(found.get(style) ?? []));
    if (added > 0) refreshOverpassSource(style);
    total += added;
  }
  const cutOff = styles.filter((style) => (found.get(style)?.length ?? 0) >= overpassStyles[style].limit);
  return { added: total, cutOff };
}
