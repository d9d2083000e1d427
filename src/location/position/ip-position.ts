/** A city-level position from the public internet address: a computer has no satellite receiver of its own. */
import { moduleState } from '../../core/module-state';
import { services } from '../../core/services';
import type { PositionFix } from './fixes';

const cityRadius = 25_000; // metres

/** For all requests together. */
const timeLimit = 8000;

const state = moduleState(() => ({ lookup: undefined as Promise<PositionFix | null> | undefined }));

/** One look-up serves the whole run. */
export function ipPositionOnce(): Promise<PositionFix | null> {
  state.lookup ??= estimatePositionFromIp();
  return state.lookup;
}

/** Null when no service knows, or all take too long. It never fails. */
export async function estimatePositionFromIp(limit = timeLimit): Promise<PositionFix | null> {
  const signal = AbortSignal.timeout(limit);
  const nothing = (): null => null; // unreachable, or no JSON
  const position = services.ipLocationToken ? await askKeyedService(signal).catch(nothing) : null;
  if (position || signal.aborted) return position;
  return askOpenService(signal).catch(nothing);
}

async function askKeyedService(signal: AbortSignal): Promise<PositionFix | null> {
  const { ip } = await fetchJson(`${services.ipEcho}?format=json`, signal);
  if (typeof ip !== 'string' || !ip) return null;
  const token = encodeURIComponent(services.ipLocationToken);
  const { location } = await fetchJson(`${services.ipLocation}/${encodeURIComponent(ip)}/?token=${token}`, signal);
  return makeIpPosition(location?.latitude, location?.longitude, 'keyed');
}

async function askOpenService(signal: AbortSignal): Promise<PositionFix | null> {
  const answer = await fetchJson(`${services.openIpLocation}?fields=latitude,longitude,success`, signal);
  return answer.success === false ? null : makeIpPosition(answer.latitude, answer.longitude, 'open');
}

// biome-ignore lint/suspicious/noExplicitAny: `makeIpPosition` checks what is read of it
async function fetchJson(url: string, signal: AbortSignal): Promise<any> {
  const response = await fetch(url, { signal });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return response.json();
}

function makeIpPosition(latitude: unknown, longitude: unknown, source: string): PositionFix | null {
  if (!Number.isFinite(latitude) || !Number.isFinite(longitude)) return null;
  const coords = { latitude: latitude as number, longitude: longitude as number, accuracy: cityRadius };
  return { coords, _approx: true, _ipSource: source };
}
