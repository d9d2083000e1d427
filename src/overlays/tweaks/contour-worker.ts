/** Makes tiles of contour lines beside the page, which stays free for the map. */
import { expose, transfer } from 'comlink';
import contour from 'maplibre-contour';
import type { TileAddress } from '../../archives/tile-maths';
import { moduleState } from '../../core/module-state';

type ReadElevation = (tile: TileAddress) => Promise<ArrayBuffer | null>;

/** The sea, for example: nothing is drawn, and nobody asks again. */
class NoGround extends Error {}

/** At the edge of what is known, the lines end there: the library would give up the whole tile. */
class KnownGround extends contour.LocalDemManager {
  override async fetchDem(...args: Parameters<InstanceType<typeof contour.LocalDemManager>['fetchDem']>) {
    // The library leaves out neighbours that are undefined, as at the poles.
    return super.fetchDem(...args).catch(() => undefined as never);
  }

  requireGround(...args: Parameters<InstanceType<typeof contour.LocalDemManager>['fetchDem']>) {
    return super.fetchDem(...args);
  }
}

const running = new Map<number, AbortController>();
const state = moduleState(() => ({ ground: null as KnownGround | null }));

const contourWorker = {
  readElevationWith(read: ReadElevation): void {
    state.ground = new KnownGround({
      demUrlPattern: '{z}/{x}/{y}',
      cacheSize: 100,
      encoding: 'terrarium',
      maxzoom: 12,
      timeoutMs: 60_000, // whoever reads has limits of its own
      async getTile(address) {
        const [z, x, y] = address.split('/').map(Number);
        const picture = await read({ z, x, y });
        if (!picture) throw new NoGround(address);
        return { data: new Blob([picture]) };
      },
    });
  },

  async draw(
    request: number,
    { z, x, y }: TileAddress,
    scale: { levels: number[]; multiplier: number },
  ): Promise<ArrayBuffer> {
    const { ground } = state;
    if (!ground) throw new Error('no elevation to read');
    const controller = new AbortController();
    running.set(request, controller);
    const options = { ...scale, overzoom: 1 }; // a quarter of a larger tile needs fewer neighbours
    try {
      await ground.requireGround(z, x, y, options, controller);
      const { arrayBuffer } = await ground.fetchContourTile(z, x, y, options, controller);
      return transfer(arrayBuffer, [arrayBuffer]);
    } catch (error) {
      if (error instanceof NoGround) return new ArrayBuffer(0);
      throw error;
    } finally {
      running.delete(request);
    }
  },

  cancel(request: number): void {
    running.get(request)?.abort();
  },
};
export type ContourWorker = typeof contourWorker;

expose(contourWorker);
