/** The page actions of the tile cache. */
import { clearTileCache, refreshCacheSize } from './cache-settings';
import { downloadCurrentArea, saveCurrentView } from './view-download';

export const tileActions = { clearTileCache, refreshCacheSize, downloadCurrentArea, saveCurrentView };
