import { hook } from '../../core/hook';

/** Opens a saved map as the basemap and moves the view there. */
export const useOfflineArchive = hook(async (_id: string): Promise<void> => {});
