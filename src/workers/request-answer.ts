/** Chooses who answers a request: the first kind that fits decides. */
import { BESIDE_WORKER } from '../core/tile-caches';
import {
  answerBundledAsset,
  answerFromOtherHost,
  answerFromOwnOrigin,
  answerTileDescription,
  answerVectorChrome,
} from './other-answers';
import {
  isMapPicture,
  isNoCacheApiHost,
  isOwnOrigin,
  isPrecachedBundledAsset,
  isTileDescription,
  isTileRequest,
  isVectorChromeRequest,
} from './request-kind';
import { answerTile, type KeepAlive } from './tile-answer';

/**
 * Undefined leaves the request to the browser: the local routes of the shells, with their endless streams, what the page
 * asks for past the worker, and answers that are never kept. Those have time limits of their own, and must end with them: a
 * lost request would hold up the next one for the same.
 */
export function answerRequest(request: Request, keepAlive: KeepAlive): Promise<Response> | undefined {
  const url = new URL(request.url);
  if (request.method !== 'GET' || url.pathname.startsWith('/__') || url.hash === BESIDE_WORKER) return undefined;
  if (isTileRequest(url)) return answerTile(request, keepAlive);
  if (isVectorChromeRequest(url)) return answerVectorChrome(request, keepAlive);
  if (!isOwnOrigin(url) && isTileDescription(url)) return answerTileDescription(request, keepAlive);
  if (!isOwnOrigin(url) && isNoCacheApiHost(url.hostname) && !isMapPicture(request)) return undefined;
  if (!isOwnOrigin(url)) return answerFromOtherHost(request, keepAlive);
  return isPrecachedBundledAsset(url)
    ? answerBundledAsset(request, keepAlive)
    : answerFromOwnOrigin(request, keepAlive);
}
