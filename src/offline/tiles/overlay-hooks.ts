/** What the saved tiles and the network's coming and going call of the overlays, which stand above the offline maps. */
import { hook } from '../../core/hook';

/** The name of an overlay or of one of the user's own map sources, translated. */
export const overlayName = hook((_key: string): string | undefined => undefined);
/** The list of the layers that can be added. */
export const renderAddLayerSelect = hook((): void => {});
