/** Shades tiles beside the page, which stays free for the map. */
import { expose, transfer } from 'comlink';
import { type ShadedTile, shadePicture } from './shade-picture';

const slopeWorker = {
  async shade(...work: Parameters<typeof shadePicture>): Promise<ShadedTile | null> {
    const tile = await shadePicture(...work);
    return tile && transfer(tile, [tile.png]);
  },
};
export type SlopeWorker = typeof slopeWorker;

expose(slopeWorker);
