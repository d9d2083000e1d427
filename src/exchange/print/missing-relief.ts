/** Ground without its contours or slope colours looks flat on paper: the user hears of those that could not be made. */
import type { Map as RendererMap, VectorTileSource } from 'maplibre-gl';
import { translateText } from '../../core/i18n/translation';

/** By the scheme of the tiles. Those of the sea are empty, not missing. */
const notes: Record<string, () => string> = {
  'quarl-contours': () => translateText('Contours are missing on parts of this sheet'),
  'quarl-slope': () => translateText('Slopes are missing on parts of this sheet'),
};

/** To be called before the first tile fails. Returns what tells of all that have failed until then. */
export function watchRelief(renderer: RendererMap): () => string[] {
  const failed = new Set<string>();
  renderer.on('error', (event) => {
    if ('sourceId' in event) failed.add(String(event.sourceId));
  });
  return () => {
    const schemes = [...failed].map((id) => renderer.getSource<VectorTileSource>(id)?.tiles?.[0]?.split(':')[0]);
    return Object.entries(notes).flatMap(([scheme, note]) => (schemes.includes(scheme) ? [note()] : []));
  };
}
