/** The Layers panel and the two sheets that open over it. */
import { closePanel, openPanel } from '../../ui/sheets';
import { renderBaseLayerStack } from './base-layer-stack';
import { closeBasePicker } from './base-picker';
import { closeLayerCatalog } from './layer-catalogue-sheet';

export function openLayersPanel(): void {
  renderBaseLayerStack();
  openPanel('layersPanel');
}

export function closeLayersPanel(): void {
  closeLayerCatalog();
  closeBasePicker();
  closePanel('layersPanel');
}
