/** The Map Data panel: what the map is made of on this device, and the keys of map providers. */
import { closePanel, openPanel } from '../core/sheets';
import { renderMapKeyRows } from '../map/keyed/key-rows';

export function openMapDataPanel(): void {
  void renderMapKeyRows();
  openPanel('mapDataPanel');
}

export const closeMapDataPanel = (): void => closePanel('mapDataPanel');
