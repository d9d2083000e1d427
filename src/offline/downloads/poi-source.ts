/** Where the archive of points of interest can be had, and which version is there. */
import { contentRangeTotal, probeLimit } from '../../archives/byte-sources';

/** The size is null when the server doesn't tell it. */
export type PoiSource = { url: string; size: number | null };
export type ArchiveVersion = { size: number | null; etag: string | null };

/** The copy that comes with the app, else the one on the server. */
export async function choosePoiSource(bundledUrl: string, remoteUrl: string): Promise<PoiSource | null> {
  if (bundledUrl && (await isPmtilesUrl(bundledUrl))) {
    const size = await remoteArchiveSize(bundledUrl);
    if (size) return { url: bundledUrl, size };
  }
  return remoteUrl ? { url: remoteUrl, size: await remoteArchiveSize(remoteUrl) } : null;
}

/** A server can answer with a page where there is no file. */
export async function isPmtilesUrl(url: string): Promise<boolean> {
  try {
    const response = await ask(url, { headers: { Range: 'bytes=0-6' } });
    const reader = response.body?.getReader();
    const start = await reader?.read();
    void reader?.cancel(); // a server without ranges sends the whole archive
    return response.ok && new TextDecoder().decode(start?.value?.subarray(0, 7)) === 'PMTiles';
  } catch {
    return false;
  }
}

const ask = (url: string, options: RequestInit): Promise<Response> =>
  fetch(url, { ...options, signal: AbortSignal.timeout(probeLimit) });

export const remoteArchiveSize = async (url: string): Promise<number | null> =>
  (await readVersion(url, 'default'))?.size ?? null;

/** As the server has it now. */
export const remoteArchiveInfo = (url: string): Promise<ArchiveVersion | null> => readVersion(url, 'no-store');

async function readVersion(url: string, cache: RequestCache): Promise<ArchiveVersion | null> {
  const requests: [RequestInit, (headers: Headers) => number | null][] = [
    [{ method: 'HEAD' }, (headers) => Number(headers.get('content-length'))],
    [{ headers: { Range: 'bytes=0-0' } }, (headers) => contentRangeTotal(headers.get('content-range'))],
  ];
  for (const [request, sizeIn] of requests) {
    try {
      const { ok, headers, body } = await ask(url, { ...request, cache });
      void body?.cancel(); // a server without ranges sends the whole archive
      const size = ok && sizeIn(headers);
      if (size && size > 0) return { size, etag: headers.get('etag') };
    } catch {
      // The other request may get through.
    }
  }
  return null;
}

/** A server that tells no size gives no reason for another download. */
export function sameArchiveVersion(local: ArchiveVersion, remote: ArchiveVersion): boolean {
  if (!remote.size || !(Number.isFinite(remote.size) && remote.size > 0)) return true;
  return local.etag && remote.etag ? local.etag === remote.etag : local.size === remote.size;
}

type Connection = { type?: string; saveData?: boolean };

export function mayDownloadInBackground(): boolean {
  if (!globalThis.navigator || navigator.onLine === false) return false;
  const { type, saveData } = (navigator as Navigator & { connection?: Connection }).connection ?? {};
  return !type || (!saveData && type !== 'cellular');
}
