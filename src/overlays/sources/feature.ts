/** Map services and tiles of the user's own, laid over the map. */
import { followAddSourceForm } from './add-source';
import { customSourcesKey } from './custom-source';
import { renderCustomSources } from './source-list';

export { closeAddSourceDialog, openAddSourceDialog, saveCustomSource } from './add-source';
export {
  addImageryFromCatalog,
  closeImageryCatalog,
  filterImageryCatalog,
  openImageryCatalog,
} from './imagery-catalog';
export { removeCustomSource, restoreCustomSources, toggleCustomSource } from './source-switch';

export function start(): void {
  followAddSourceForm();
  renderCustomSources();
  // Another tab has changed the list.
  window.addEventListener('storage', ({ key }) => {
    if (key === customSourcesKey) renderCustomSources();
  });
}
