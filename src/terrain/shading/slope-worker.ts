/** Shades tiles beside the page, which stays free for the map. */
import { expose, transfer } from 'comlink';
import { shadePicture } from './shade-picture';

const slopeWorker = {
  async shade(...work: Parameters<typeof shadePicture>): Promise<ArrayBuffer | null> {
    const png = await shadePicture(...work);
    return png && transfer(png, [png]);
  },
};
export type SlopeWorker = typeof slopeWorker;

expose(slopeWorker);
