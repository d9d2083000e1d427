/** The elevation of the ground. */
import { currentMap } from '../../map/map-view';
import { updateElevationReadout } from './elevation-readout';
import { forgetTerrainTiles } from './local-terrain-engine';

export { quarlTerrainEngine } from './local-terrain-engine';

export function start(): void {
  document.addEventListener('visibilitychange', () => document.hidden && forgetTerrainTiles());
  const centre = currentMap()?.getCenter();
  if (centre) void updateElevationReadout(centre);
}
