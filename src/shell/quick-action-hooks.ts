/** What the quick actions and the settings call of features that aren't part of the app yet. */
import { hook } from '../core/hook';

const nothing = (): void => {};

// Saved maps
export type MapSnapshot = { objects: unknown[] };
export type SavedMap = {
  id: string;
  name: string;
  desc: string;
  savedAt: number;
  objectCount: number;
  data: MapSnapshot;
};
/** The list itself, changed in place. */
export const savedMaps = hook((): SavedMap[] => []);
export const snapshotMap = hook((): MapSnapshot => ({ objects: [] }));
export const persistSavedMaps = hook(async (): Promise<void> => {});
export const renderSavedMapsList = hook(nothing);
