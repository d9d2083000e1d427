/** The page actions of the map. */

import { changeBaseLayer, pickBaseLayer as pickBase } from './basemaps/basemap-switch';
import { cycleMapView, toggle3D, toggleGlobe } from './camera/view-mode-switch';
import { renderBaseLayerStack } from './picker/base-layer-stack';
import { closeBasePicker, openBasePicker, pickBaseLayer, selectBasemap } from './picker/base-picker';
import {
  closeLayerCatalog,
  filterLayerCatalog,
  openLayerCatalog,
  resetLayerCatalog,
  toggleCatalogLayer,
} from './picker/layer-catalogue-sheet';
import { closeLayersPanel, openLayersPanel } from './picker/layers-panel';
import { qEditGoogleKey, qEditMapKey } from './picker/map-key-rows';

/**
 * Shorthand entries take their key from the import, so renaming an import renames the action. Two
 * keys differ from their functions: _qSyncBasemapPicker is renderBaseLayerStack, and
 * _qPickBaseLayer comes from the basemap switch. The latter is another function than pickBaseLayer
 * of the picker, hence the alias pickBase.
 */
export const mapActions = {
  _qPickBaseLayer: pickBase,
  _qSyncBasemapPicker: renderBaseLayerStack,
  changeBaseLayer,
  closeBasePicker,
  closeLayerCatalog,
  closeLayersPanel,
  cycleMapView,
  filterLayerCatalog,
  openBasePicker,
  openLayerCatalog,
  openLayersPanel,
  pickBaseLayer,
  qEditGoogleKey,
  qEditMapKey,
  resetLayerCatalog,
  selectBasemap,
  toggle3D,
  toggleCatalogLayer,
  toggleGlobe,
};
