/** What the saved tiles and the network's coming and going call of the overlays, which stand above the offline maps. */
import { hook } from '../../core/hook';
import { redrawBaseLayerStack } from '../../map/map-hooks';

/** The name of an overlay or of one of the user's own map sources, translated. */
export const overlayName = hook((_key: string): string | undefined => undefined);
/** Until the overlays have their part of the Layers panel, the maps in it are all there is. */
export const refreshLayersPanel = hook((): void => redrawBaseLayerStack());
/** The list of the layers that can be added. */
export const renderAddLayerSelect = hook((): void => {});
