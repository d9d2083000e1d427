/** Measuring on the map. */

import { renderNavBar } from '../navigation/navigation';
import { applyCircularScale, drawCircularScale, toggleCircularScale } from './circular-scale';
import { refreshMeasurement } from './measure-tools';
import { refreshTapMeasure } from './tap-measure';

export { closeMeasure, toggleMeasure } from './measure-panel';
export { dismissMeasure, measureArea, measureBearing, measureDistance, measureProfile } from './measure-tools';
export { clearTapMeasure } from './tap-measure';
export { toggleCircularScale };

/** The units or the north that readouts follow have changed. */
export function refreshGpsOverlays(): void {
  refreshTapMeasure();
  renderNavBar();
  drawCircularScale();
  refreshMeasurement();
}

/** The map has been there for a while. */
export const start = applyCircularScale;
