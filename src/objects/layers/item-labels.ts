/** The labels of the map items: shown or not, and their size. */

import type { ExpressionSpecification } from 'maplibre-gl';
import { settings } from '../../core/settings/settings';
import * as hooks from '../../map/map-hooks';
import { currentMap } from '../../map/map-view';

export const labelLayer = 'markers3d-labels';

export const labelText = (): ExpressionSpecification | '' => (settings.showLabels ? ['get', 'name'] : '');

const sizes = new Map<string, number>([
  ['sm', 10],
  ['md', 12],
  ['lg', 14],
]);

/** In pixels. */
export const objectLabelSize = (): number => sizes.get(settings.labelSize) ?? 12;

function setLabelProperty(name: 'text-field' | 'text-size', value: ExpressionSpecification | string | number): void {
  const map = currentMap();
  try {
    if (map?.getLayer(labelLayer)) map.setLayoutProperty(labelLayer, name, value);
  } catch {
    // A style that is still loading takes the labels from the settings itself.
  }
}

export const applyLabelVisibility = (): void => setLabelProperty('text-field', labelText());
export const applyLabelSize = (): void => setLabelProperty('text-size', objectLabelSize());

hooks.applyItemLabels.connect(() => {
  applyLabelVisibility();
  applyLabelSize();
});
