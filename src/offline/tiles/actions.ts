/** The page actions of the tile cache. */

import { downloadCurrentArea, saveCurrentView } from '../areas/view-download';
import { clearTileCache, refreshCacheSize } from './cache-settings';

export const tileActions = { clearTileCache, refreshCacheSize, downloadCurrentArea, saveCurrentView };
