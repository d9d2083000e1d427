/** The overlays in the Layers panel: their switches, and the list of those that are on. */
import { followIncompleteOverlays } from './incomplete-overlays';
import { applyConnectivityChange, followClock } from './live-overlays';
import { refreshLayersPanel } from './refresh-layers-panel';
import { followRelief } from './relief';

export {
  setOverlayOpacity as setOverlayItemOpacity,
  switchOverlay as toggleOverlay,
} from '../../map/overlays/overlay-switch';
export { stackMove } from './active-layers';
export { addStackLayerFromSelect, toggleOverlayCatalog } from './add-overlay';
export { refreshLayersPanel };

export function start(): void {
  applyConnectivityChange(); // the network may be gone already
  followClock();
  followRelief();
  followIncompleteOverlays();
}
