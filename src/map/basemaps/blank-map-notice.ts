/** A map whose tiles all fail would stay empty without a word: the user is told why. */
import type { ErrorEvent, MapSourceDataEvent } from 'maplibre-gl';
import { translateText } from '../../core/i18n/translation';
import { showToast } from '../../ui/toasts';
import { currentMap } from '../map-view';
import { baseName } from './base-select';
import { currentBaseKey } from './layer-catalogue';

type TileEvent = Pick<MapSourceDataEvent, 'source' | 'sourceId'>;

/**
 * Watches sources until the view is complete. `tell` is given the last failure if there was no tile, and nothing if there
 * was one. It isn't called when none was asked for.
 */
export function watchForBlank(isWatched: (event: TileEvent) => boolean, tell: (failure?: unknown) => void): void {
  const map = currentMap();
  if (!map) return;
  let hasTile = false;
  let failure: unknown;
  const noteTile = (event: MapSourceDataEvent) => {
    if ('tile' in event && event.tile && isWatched(event)) hasTile = true;
  };
  const noteFailure = (event: ErrorEvent) => {
    if ('sourceId' in event && isWatched(event as ErrorEvent & TileEvent)) failure = event.error;
  };
  map.on('sourcedata', noteTile);
  map.on('error', noteFailure);
  map.once('idle', () => {
    map.off('sourcedata', noteTile);
    map.off('error', noteFailure);
    if (hasTile) tell();
    else if (failure) tell(failure);
  });
}

/** For a basemap that has just been put on the map. Map items and overlays lie there too, and don't make it a whole one. */
export function warnIfMapStaysBlank(): void {
  const key = currentBaseKey();
  const isOfBasemap = ({ source, sourceId }: TileEvent) => source?.type !== 'geojson' && !sourceId.startsWith('gl-ov-');
  watchForBlank(isOfBasemap, (failure) => {
    if (!failure || currentBaseKey() !== key) return;
    const message = translateText('{name} could not be loaded here. Check the connection, or choose another basemap.', {
      name: baseName(key),
    });
    showToast(message, { type: 'warn', duration: 8000 });
  });
}
