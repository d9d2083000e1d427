/** The Layers panel and the two sheets that open over it. */

import { pageAction } from '../../ui/page-actions';
import { closePanel, openPanel } from '../../ui/sheets';
import { renderBaseLayerStack } from './base-layer-stack';
import { closeBasePicker } from './base-picker';
import { closeLayerCatalog } from './layer-catalogue-sheet';

/** Loads the overlays' part of the panel when it isn't there yet. */
const refreshLayersPanel = pageAction('refreshLayersPanel');

export function openLayersPanel(): void {
  renderBaseLayerStack();
  openPanel('layersPanel');
  void refreshLayersPanel();
}

export function closeLayersPanel(): void {
  closeLayerCatalog();
  closeBasePicker();
  closePanel('layersPanel');
}
