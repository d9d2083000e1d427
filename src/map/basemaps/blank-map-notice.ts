/** A basemap whose tiles all fail would leave an empty map without a word: the user is told why. */
import type { ErrorEvent, MapSourceDataEvent } from 'maplibre-gl';
import { translateText } from '../../core/i18n/translation';
import { showToast } from '../../ui/toasts';
import { currentMap } from '../map-view';
import { baseName } from './base-select';
import { currentBaseKey } from './layer-catalogue';

/** Map items and overlays lie on the map too, and don't make it a whole one. */
const isOfBasemap = ({ source, sourceId }: MapSourceDataEvent): boolean =>
  source.type !== 'geojson' && !sourceId.startsWith('gl-ov-');

/** Watches a basemap that has just been put on the map until its first view is complete. */
export function warnIfMapStaysBlank(): void {
  const map = currentMap();
  const key = currentBaseKey();
  if (!map) return;
  let hasTile = false;
  let hasFailure = false;
  const noteTile = (event: MapSourceDataEvent) => {
    if ('tile' in event && event.tile && isOfBasemap(event)) hasTile = true;
  };
  const noteFailure = (event: ErrorEvent) => {
    if ('sourceId' in event) hasFailure = true;
  };
  map.on('sourcedata', noteTile);
  map.on('error', noteFailure);
  map.once('idle', () => {
    map.off('sourcedata', noteTile);
    map.off('error', noteFailure);
    if (hasTile || !hasFailure || currentBaseKey() !== key) return;
    const message = translateText('{name} could not be loaded here. Check the connection, or choose another basemap.', {
      name: baseName(key),
    });
    showToast(message, { type: 'warn', duration: 8000 });
  });
}
