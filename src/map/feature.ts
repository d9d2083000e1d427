/** Choosing what the map shows: the Layers panel with its sheets, and the views from above, in relief and as a globe. */
import { initBaseLayerStack } from './picker/base-layer-stack';

export { renderBaseLayerStack as _qSyncBasemapPicker } from './picker/base-layer-stack';
export { closeBasePicker, openBasePicker, pickBaseLayer, selectBasemap } from './picker/base-picker';
export { changeBaseLayer, pickBaseLayer as _qPickBaseLayer } from './picker/basemap-switch';
export {
  closeLayerCatalog,
  filterLayerCatalog,
  openLayerCatalog,
  resetLayerCatalog,
  toggleCatalogLayer,
} from './picker/layer-catalogue-sheet';
export { closeLayersPanel, openLayersPanel } from './picker/layers-panel';
export { qEditGoogleKey, qEditMapKey } from './picker/map-key-rows';
export { cycleMapView, toggle3D, toggleGlobe } from './picker/view-mode-switch';

export const start = initBaseLayerStack;
