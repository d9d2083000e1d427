/** National and state parks of the United States, from an archive that a deployment may have. */
import type { ExpressionSpecification, LayerSpecification } from 'maplibre-gl';
import { mountWholeArchive } from '../../archives/archive-reader';
import { services } from '../../core/services';
import { currentMap } from '../../map/map-view';
import { preferredName } from '../../map/renderer/label-language';
import { byZoom, placeLabelPaint, regularFont } from './palette';
import { addTweakLayers, hasStyle } from './tweak-layers';

const source = 'ql-parks-pmt';

/**
 * The address is read when the archive is opened, not when the module loads, so a value set in
 * between counts.
 */
const openParksArchive = (): Promise<string> => mountWholeArchive(services.parkArchive, 'quarl-parks.pmtiles');

/**
 * Any class outside these four is treated as a state park.
 */
const isNational: ExpressionSpecification = ['in', ['get', 'cls'], ['literal', ['np', 'nm', 'nls', 'nra']]];
/**
 * Chooses between two values for each feature while drawing, which serves colours as well as sort
 * keys.
 */
const byOwner = <Value extends string | number>(national: Value, state: Value): ExpressionSpecification => [
  'case',
  isNational,
  national,
  state,
];

/**
 * The fill fades as the map comes closer, so that it covers less of the detail: 0.22 at zoom 3,
 * 0.175 at 6, 0.13 at 9. Names come from a source layer of their own, and the sort key places
 * national parks first, so they win where names collide.
 */
const parkLayers = (): LayerSpecification[] => [
  {
    id: 'ql-parks-fill',
    type: 'fill',
    source,
    'source-layer': 'park',
    minzoom: 3,
    paint: { 'fill-color': byOwner('#16a34a', '#4ade80'), 'fill-opacity': byZoom(3, 0.22, 9, 0.13, 14, 0.09) },
  },
  {
    id: 'ql-parks-line',
    type: 'line',
    source,
    'source-layer': 'park',
    minzoom: 3,
    paint: {
      'line-color': byOwner('#14532d', '#166534'),
      'line-opacity': 0.9,
      'line-width': byZoom(3, 0.6, 8, 1.4, 14, 2.4),
    },
  },
  {
    id: 'ql-parks-label',
    type: 'symbol',
    source,
    'source-layer': 'park_label',
    minzoom: 4,
    layout: {
      'text-field': preferredName(),
      'text-font': regularFont,
      'text-max-width': 8,
      'text-size': byZoom(4, 8.5, 8, 10, 13, 11.5),
      'symbol-sort-key': byOwner(0, 1),
    },
    paint: placeLabelPaint,
  },
];

/**
 * Waits for the archive once and returns a function that adds the layers without waiting. That
 * function looks up the map at each call and adds the source only where it is not there yet.
 */
export async function openParks(): Promise<() => void> {
  const url = await openParksArchive();
  return () => {
    const map = currentMap();
    if (!map || !hasStyle()) return;
    if (!map.getSource(source)) map.addSource(source, { type: 'vector', url, attribution: 'USGS PAD-US' });
    // `ground` puts the parks beneath the roads, so the fill does not tint them.
    addTweakLayers('parks', parkLayers(), 'ground');
  };
}
