/** Connects the calls from base modules to the features above them. */

import { applyItemLabels, publishMap, redrawBaseLayerStack, renderCenterReadout } from '../map/map-hooks';
import { renderBaseLayerStack } from '../map/picker/base-layer-stack';
import * as quickActions from '../shell/quick-actions';
import { applyLabelSize, applyLabelVisibility } from './item-labels';
import * as pageGlobals from './page-globals';

export function connectHooks(): void {
  publishMap.connect(pageGlobals.publishMap);
  redrawBaseLayerStack.connect(renderBaseLayerStack);
  renderCenterReadout.connect(quickActions.renderCenterReadout);
  applyItemLabels.connect(() => {
    applyLabelVisibility();
    applyLabelSize();
  });
}
