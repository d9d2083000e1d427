/** The renderer's worker, which fetches and decodes tiles, with the app's own world map in it. */

import type { addProtocol, RequestParameters } from 'maplibre-gl';
// @ts-expect-error The package has no types for its worker.
import RendererWorker from 'maplibre-gl/dist/maplibre-gl-worker.mjs';
import { serviceReturnScheme, worldTileScheme } from './world-tile-source';
import { fetchWorldTile } from './world-tiles';

type WorkerScope = {
  worker: unknown;
  addProtocol: typeof addProtocol;
  /** Schemes that the worker doesn't know go to the page. */
  makeRequest(request: RequestParameters, abort: AbortController): Promise<unknown>;
};

const scope = self as unknown as WorkerScope;
scope.worker ??= new RendererWorker(self); // exists already; a module without a used export would be left out

const reportServiceReturn = (): void =>
  void scope.makeRequest({ url: `${serviceReturnScheme}://`, type: 'json' }, new AbortController());

scope.addProtocol(worldTileScheme, ({ url }, { signal }) => fetchWorldTile(url, signal, reportServiceReturn));
