/** Names of the sea and of places, from an archive that comes with the app. */
import type { ExpressionSpecification, LayerSpecification, SymbolLayerSpecification } from 'maplibre-gl';
import { mountWholeArchive } from '../../archives/archive-reader';
import { currentMap } from '../../map/map-view';
import { preferredName } from '../../map/renderer/label-language';
import { boldFont, byZoom, placeLabelPaint, poiLabelPaint, regularFont } from './palette';
import { seaGlyphs } from './poi-glyphs';
import type { StyleTweak } from './tweak-choice';
import { addTweakLayers, hasStyle } from './tweak-layers';

const source = 'ql-labels-pmt';

const openLabelsArchive = (): Promise<string> => mountWholeArchive('/data/labels.pmtiles', 'quarl-labels.pmtiles');

/**
 * Without `literal`, the renderer would take the list of classes for an expression and its first
 * class for an operator.
 */
const classIn = (...classes: string[]): ExpressionSpecification => ['in', ['get', 'cls'], ['literal', classes]];

type Layout = NonNullable<SymbolLayerSpecification['layout']>;

/**
 * Becomes the end of an image name: `bay` asks for `ql-ico-sea-bay`, and a class without a glyph
 * of its own asks for `ql-ico-sea-water`.
 */
const seaClass: ExpressionSpecification = ['case', classIn(...Object.keys(seaGlyphs)), ['get', 'cls'], 'water'];

/** The icons of all names lie below the names. */
const seaGroups: { name: string; filter: ExpressionSpecification; iconZoom: number; textZoom: number; text: Layout }[] =
  [
    {
      name: 'major',
      filter: classIn('ocean', 'sea'),
      iconZoom: 0,
      textZoom: 0,
      text: {
        'text-transform': 'uppercase',
        'text-letter-spacing': 0.14,
        'text-max-width': 9,
        'text-size': byZoom(1, 9, 4, 10.5, 7, 12),
      },
    },
    {
      name: 'water',
      filter: ['!', classIn('ocean', 'sea', 'undersea')],
      iconZoom: 4,
      textZoom: 4,
      text: { 'text-max-width': 8, 'text-size': byZoom(4, 8.5, 8, 10.5) },
    },
    {
      name: 'undersea',
      filter: classIn('undersea'),
      iconZoom: 6,
      textZoom: 5,
      text: { 'text-max-width': 8, 'text-size': byZoom(5, 8, 9, 9.5) },
    },
  ];

/**
 * Two passes over the same groups, icons first and names second. Icons may overlap and take no
 * part in collisions, so they show even where a name finds no room, and they push no name away.
 * Names hang from their top edge, 1.1 em down, to clear the icon. Undersea names begin at zoom 5,
 * one zoom before their icons. Between stops, sizes are interpolated: an icon at zoom 5 has 0.58,
 * halfway from 0.5 to 0.66.
 */
const seaLayers = (): LayerSpecification[] => [
  ...seaGroups.map(
    ({ name, filter, iconZoom }): LayerSpecification => ({
      id: `ql-labels-ocean-${name}-icon`,
      type: 'symbol',
      source,
      'source-layer': 'ocean',
      minzoom: iconZoom,
      filter,
      layout: {
        'icon-image': ['concat', 'ql-ico-sea-', seaClass],
        'icon-size': byZoom(2, 0.5, 8, 0.66, 12, 0.8),
        'icon-allow-overlap': true,
        'icon-ignore-placement': true,
      },
    }),
  ),
  ...seaGroups.map(
    ({ name, filter, textZoom, text }): LayerSpecification => ({
      id: `ql-labels-ocean-${name}`,
      type: 'symbol',
      source,
      'source-layer': 'ocean',
      minzoom: textZoom,
      filter,
      layout: {
        'text-field': preferredName(),
        'text-font': boldFont,
        'text-anchor': 'top',
        'text-offset': [0, 1.1],
        ...text,
      },
      paint: poiLabelPaint,
    }),
  ),
];

/**
 * The first stop of each size is the zoom at which the class appears; keep the two together. A
 * capital grows from 10 at zoom 3 to 12.5 at zoom 8, which makes 11 at zoom 5, and stays at 12.5
 * from there on.
 */
const placeClasses: { cls: string; minzoom: number; size: ExpressionSpecification; radius: number }[] = [
  { cls: 'capital', minzoom: 3, size: byZoom(3, 10, 8, 12.5), radius: 3.6 },
  { cls: 'city', minzoom: 5, size: byZoom(5, 9.5, 10, 12), radius: 3 },
  { cls: 'town', minzoom: 8, size: byZoom(8, 9, 12, 10.5), radius: 2.6 },
  { cls: 'village', minzoom: 11, size: byZoom(11, 8.5, 14, 10), radius: 2.2 },
];

/**
 * Lower sort keys are placed first, so the negated population lets the larger of two colliding
 * places keep its name. The dots are circles, which take no part in collisions, and so remain
 * where a name is dropped.
 */
const placeLayers = (): LayerSpecification[] =>
  placeClasses.flatMap(({ cls, minzoom, size, radius }): LayerSpecification[] => {
    // Dot and name share these fields, so both appear at the same zoom and for the same places.
    const places = { source, 'source-layer': 'place', minzoom, filter: classIn(cls) };
    return [
      {
        id: `ql-labels-place-${cls}-dot`,
        type: 'circle',
        ...places,
        paint: {
          'circle-radius': radius,
          'circle-color': '#f8fafc',
          'circle-stroke-color': '#0f172a',
          'circle-stroke-width': 1.1,
        },
      },
      {
        id: `ql-labels-place-${cls}`,
        type: 'symbol',
        ...places,
        layout: {
          'text-field': preferredName(),
          'text-font': regularFont,
          'text-anchor': 'top',
          'text-offset': [0, 0.55],
          'text-max-width': 8,
          'text-size': size,
          'symbol-sort-key': ['-', 0, ['get', 'pop']],
        },
        paint: placeLabelPaint,
      },
    ];
  });

/**
 * The slow part, opening the archive, is separate from the drawing. A failure rejects here, before
 * there is anything to call; the function that comes back works without waiting and can be called
 * again with other tweaks.
 */
export async function openLabels(): Promise<(tweaks: readonly StyleTweak[]) => void> {
  const url = await openLabelsArchive();
  return (tweaks) => addLabelLayers(tweaks, url);
}

function addLabelLayers(tweaks: readonly StyleTweak[], url: string): void {
  const map = currentMap();
  // Checked at each call, since the map may have changed after the archive was opened.
  if (!map || !hasStyle()) return;
  // Both tweaks draw from this one source. It has to exist before layers that name it, and adding
  // it twice would be an error.
  if (!map.getSource(source)) {
    map.addSource(source, { type: 'vector', url, attribution: 'Natural Earth · GeoNames' });
  }
  // The layers of each tweak are added under its own key, so one can be on without the other.
  if (tweaks.includes('oceannames')) addTweakLayers('oceannames', seaLayers());
  if (tweaks.includes('placenames')) addTweakLayers('placenames', placeLayers());
}
