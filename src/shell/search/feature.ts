/** Place search, and directions to a point. */
import { onSearchKey } from './place-search';

export { openDirectionsTo } from './directions';
export {
  clearSearch,
  closeSearch,
  doSearch,
  gotoResult,
  onSearchInput,
  saveSearchResult,
  showRecentSearches as _qShowRecents,
  toggleSearch,
} from './place-search';

/**
 * Does nothing when the page has no `searchInput`, so the field must exist before this is called.
 */
export const start = (): void => document.getElementById('searchInput')?.addEventListener('keydown', onSearchKey);
