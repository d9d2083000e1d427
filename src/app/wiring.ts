/** Connects the calls from base modules to the features above them, as far as the first view of the map needs them. */

import { makeRoom } from '../core/storage/make-room';
import { showUnsavedMark } from '../core/storage/unsaved';
import * as map from '../map/map-hooks';
import { applyLabelSize, applyLabelVisibility } from '../objects/layers/item-labels';
import { findMarkersAt } from '../objects/layers/item-sources';
import { syncObjectLayers } from '../objects/layers/object-layers';
import { ensurePinImages, installMissingImageResolver } from '../objects/layers/pin-images';
import { findObject } from '../objects/store/object-store';
import { renderCenterReadout } from '../shell/center-readout';
import { drawUnsavedMark } from '../ui/unsaved-mark';
import { loadPanels } from './load-panels';
import * as pageGlobals from './page-globals';

/** A tap on an item can come before its panel is there. */
function openItemsLater(ids: string[]): boolean {
  if (!ids.some(findObject)) return false;
  loadPanels().then(
    () => map.openClickedItems(ids),
    () => {}, // the user has been told
  );
  return true;
}

/** Its code is needed when the storage is full, and never before. */
const makeRoomForItems = async () => (await import('../offline/tiles/tile-budget')).makeRoomForItems();

export function connectHooks(): void {
  makeRoom.connect(makeRoomForItems);
  showUnsavedMark.connect(drawUnsavedMark);
  map.publishMap.connect(pageGlobals.publishMap);
  map.renderCenterReadout.connect(renderCenterReadout);
  map.applyItemLabels.connect(() => {
    applyLabelVisibility();
    applyLabelSize();
  });
  map.ensurePinImages.connect(ensurePinImages);
  map.installMissingImageResolver.connect(installMissingImageResolver);
  map.syncObjectLayers.connect(syncObjectLayers);
  map.findMarkersAt.connect(findMarkersAt);
  map.openClickedItems.connect(openItemsLater);
}
