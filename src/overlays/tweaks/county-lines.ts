/** Counties of the United States and provinces of Canada, from files that come with the app. */
import type { FeatureCollection } from 'geojson';
import type { LayerSpecification } from 'maplibre-gl';
import { recordError } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { fetchJsonWithTimeout } from '../../core/service-requests';
import { currentMap } from '../../map/map-view';
import { showToast } from '../../ui/toasts';
import { borderLinePaint, byZoom, countyLabelPaint, regularFont } from './palette';
import { isStyleTweakActive } from './tweak-choice';
import { addTweakLayers, hasStyle } from './tweak-layers';

const timeLimit = 60_000; // ms

/**
 * The areas carry the names, while the lines that are drawn come from a file of their own.
 */
type Boundaries = { areas: FeatureCollection; lines: FeatureCollection };

/**
 * Holds the promise rather than the result, so that calls made during the loading share it.
 */
const state = moduleState(() => ({ boundaries: null as Promise<Boundaries> | null }));

async function loadFile(path: string): Promise<FeatureCollection> {
  const data = (await fetchJsonWithTimeout(path, timeLimit)) as FeatureCollection | null;
  // Null, or JSON without a list of features, counts as a failure here; otherwise it would be kept
  // as if it were loaded.
  if (!Array.isArray(data?.features)) throw new Error(`bad boundary data: ${path}`);
  return data;
}

async function readBoundaries(): Promise<Boundaries> {
  // The names on the left follow the order of the paths. If one file fails, the whole load fails,
  // and nothing is shown in part.
  const [counties, provinces, lines] = await Promise.all(
    ['/data/us/counties.geojson', '/data/ca/provinces.geojson', '/data/county-lines.geojson'].map(loadFile),
  );
  // Counties and provinces are merged into one source, so a single label layer names both.
  return { areas: { type: 'FeatureCollection', features: [...counties.features, ...provinces.features] }, lines };
}

/** Kept once loaded; after a failure the next call tries again. */
function loadBoundaryLines(): Promise<Boundaries> {
  state.boundaries ??= readBoundaries().catch((error) => {
    // Cleared before the error is passed on: everyone who waited for this load sees the failure,
    // and a later call finds nothing kept and starts afresh.
    state.boundaries = null;
    throw error;
  });
  return state.boundaries;
}

/**
 * The casing comes before the line that it frames. Names run along the outline of each area, not
 * in its middle, and the offset of 0.85 em moves them off the line itself.
 */
const layers: LayerSpecification[] = [
  { id: 'ql-county-line-casing', type: 'line', source: 'ql-county-lines', paint: borderLinePaint('county', true) },
  { id: 'ql-county-line', type: 'line', source: 'ql-county-lines', paint: borderLinePaint('county', false) },
  {
    id: 'ql-county-label',
    type: 'symbol',
    source: 'ql-counties',
    minzoom: 7,
    layout: {
      'text-field': ['get', 'County'],
      'text-font': regularFont,
      'text-size': byZoom(7, 9.5, 11, 11.5, 15, 13),
      'text-letter-spacing': 0.04,
      'text-offset': [0, 0.85],
      'text-rotation-alignment': 'map',
      'text-pitch-alignment': 'viewport',
      'symbol-placement': 'line',
      'symbol-spacing': 260,
    },
    paint: countyLabelPaint,
  },
];

export async function addCountyLines(): Promise<void> {
  try {
    const { areas, lines } = await loadBoundaryLines();
    const map = currentMap();
    // The loading takes time, so everything is checked after it: the map may be gone, its style
    // not there, or the tweak switched off again. The test for the layer stops the second of two
    // calls that waited for the same load, since adding a source under an existing id is an error.
    if (!map || !hasStyle() || !isStyleTweakActive('countylines') || map.getLayer('ql-county-line')) return;
    const attribution = 'County boundaries © US Census TIGER · Provinces © Natural Earth (public domain)';
    map.addSource('ql-counties', { type: 'geojson', data: areas, attribution });
    map.addSource('ql-county-lines', { type: 'geojson', data: lines });
    addTweakLayers('countylines', layers);
  } catch (error) {
    // The failure ends here, in the log and as a toast, so the promise of this function does not
    // reject when the loading fails.
    recordError(error, 'county lines');
    console.warn('[county lines]', error);
    showToast(translateText('Could not load county and provincial lines'), { type: 'error', duration: 4000 });
  }
}
