/** The buttons that change a map provider's key. */

import { currentBaseKey } from '../basemaps/layer-catalogue';
import { promptMapKey } from '../keyed/key-prompt';
import { getKeyedBaseProvider } from '../keyed/provider-table';
import { changeBaseLayer } from './basemap-switch';

/** Tiles that the map has already asked for don't come by themselves: it is loaded again with the new key. */
export async function qEditMapKey(provider: string): Promise<void> {
  const isSaved = await promptMapKey(provider);
  if (isSaved && getKeyedBaseProvider(currentBaseKey()) === provider) await changeBaseLayer(currentBaseKey());
}

// Another name for the same

export const qEditGoogleKey = (): Promise<void> => qEditMapKey('google');
