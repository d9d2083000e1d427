import type { ExpressionSpecification, SymbolLayerSpecification } from 'maplibre-gl';

type Layout = NonNullable<SymbolLayerSpecification['layout']>;

const scaled = (size: number): ExpressionSpecification => ['*', size, ['coalesce', ['get', 'iconScale'], 1]];

/** How point items and the preview of a marker show the image that their feature names. */
export const pinIconLayout = (anchor: Layout['icon-anchor'] = 'bottom'): Layout => ({
  'icon-image': ['get', 'pinImg'],
  'icon-anchor': anchor,
  'icon-size': [
    'interpolate',
    ['linear'],
    ['zoom'],
    6,
    scaled(0.24),
    10,
    scaled(0.3),
    14,
    scaled(0.36),
    18,
    scaled(0.42),
  ],
  'icon-allow-overlap': true,
  'icon-ignore-placement': true,
  'icon-padding': 2,
});
