/** Reads a file of points beside the page, which stays free for the map however long the file is. */
import { expose } from 'comlink';
import { moduleState } from '../../core/module-state';
import { readJsonFile } from './json-stream';
import type { OverpassStyleKey } from './overpass-styles';
import { listStyleRecords, type StyleRecord, unwrapPoiFile, verifyPoiChecksum } from './poi-data';

export type PoiPiece = [style: OverpassStyleKey, record: StyleRecord];

const pieceSize = 2000; // features; the page takes one between two frames

const state = moduleState(() => ({ pieces: null as Generator<PoiPiece, undefined> | null }));

function* cutData(file: unknown): Generator<PoiPiece, undefined> {
  for (const [style, { boxes, features }] of listStyleRecords(unwrapPoiFile(file))) {
    for (let at = 0; Array.isArray(features) && at < features.length; at += pieceSize) {
      yield [style, { features: features.slice(at, at + pieceSize) }];
    }
    yield [style, { boxes }]; // last: who stops before it doesn't have all of their points
  }
}

const poiFileWorker = {
  /** Returns whether the file is as it was written. */
  async read(file: File): Promise<boolean> {
    const content = await readJsonFile(file);
    state.pieces = cutData(content);
    return verifyPoiChecksum(content);
  },

  /** The next piece of the data; undefined after the last one. */
  takePiece: (): PoiPiece | undefined => state.pieces?.next().value,
};
export type PoiFileWorker = typeof poiFileWorker;

expose(poiFileWorker);
