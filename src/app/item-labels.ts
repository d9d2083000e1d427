/** The labels of the map items: shown or not, and their size. */
import { settings } from '../core/settings/settings';
import { currentMap } from '../map/map-view';
import { showTick } from './settings-controls';

const layer = 'markers3d-labels';

/** The renderer's operations on a style layer; a map without a style has none. */
type StyledMap = {
  getLayer?(id: string): unknown;
  setLayoutProperty?(id: string, name: string, value: unknown): void;
};

function setLabelProperty(name: string, value: unknown): void {
  const map = currentMap() as StyledMap | null;
  try {
    if (map?.getLayer?.(layer)) map.setLayoutProperty?.(layer, name, value);
  } catch {
    // A style that is still loading takes the labels from the settings itself.
  }
}

export function applyLabelVisibility(): void {
  showTick('showLabelsToggle', settings.showLabels);
  setLabelProperty('text-field', settings.showLabels ? ['get', 'name'] : '');
}

const sizes = new Map<string, number>([
  ['sm', 10],
  ['md', 12],
  ['lg', 14],
]);

/** In pixels. */
export const objectLabelSize = (): number => sizes.get(settings.labelSize) ?? 12;

export const applyLabelSize = (): void => setLabelProperty('text-size', objectLabelSize());
