/** The map styles of the vector basemaps, and those for offline archives in the OpenMapTiles schema. */
import { omt } from 'versatiles-openmaptiles-styles/omt';
import { colorful, eclipse, graybeard, neutrino, shadow } from 'versatiles-shortbread-styles';
import { removePublicFolder, writePublicFile } from './public-files.mjs';

/** The packages insist on absolute addresses; the app wants paths of its own. */
const placeholderOrigin = 'https://app.invalid';
const glyphs = '/fonts/{fontstack}/{range}.pbf';

/** What the app's `quarlstyle` scheme replaces by the addresses of the tile services. */
const shortbreadTiles = 'quarl-shortbread://{z}/{x}/{y}';
const openMapTiles = 'quarl-service:openFreeMap';
const reliefTiles = 'quarl-service:openFreeMapRelief';

function makeShortbreadStyle(buildStyle) {
  const style = buildStyle({
    baseUrl: placeholderOrigin,
    glyphs,
    sprite: [{ id: 'basics', url: '/sprites/versatiles-basics/sprites' }],
    tiles: ['/tiles'],
  });
  style.sources['versatiles-shortbread'].tiles = [shortbreadTiles];
  const { layers, ...rest } = JSON.parse(JSON.stringify(style).replaceAll(placeholderOrigin, ''));
  return { ...rest, layers: layers.map(showEarlier) };
}

/** The package keeps the map nearly empty up to zoom 7, which is all that there is without a network. */
const earlierLines = {
  'water-river': [
    [3, 0],
    [4, 1],
    [8, 1.6],
  ],
  'boundary-state': [
    [3, 0],
    [4, 0.6],
  ],
};
const earlierLabels = {
  'label-boundary-state': 4,
  'label-place-capital': 4,
  'label-place-statecapital': 4,
  'label-place-city': 4,
  'label-place-town': 7,
};

function showEarlier(layer) {
  if (layer.id in earlierLabels) return { ...layer, minzoom: earlierLabels[layer.id] };
  const early = earlierLines[layer.id];
  const stops = layer.paint?.['line-width']?.stops; // one theme leaves rivers out
  if (!early || !stops) return layer;
  const later = stops.filter(([, width]) => width > 0);
  return { ...layer, paint: { ...layer.paint, 'line-width': { stops: [...early, ...later] } } };
}

/** The app chooses projection and sky itself, and has no use for the empty layers that mark places in the stack. */
function makeOpenMapTilesStyle(name, theme, colors) {
  const { projection, sky, light, layers, ...style } = omt({ theme, colors, urls: { omt: placeholderOrigin } });
  return {
    ...style,
    name,
    glyphs,
    sprite: '/sprites/ofm',
    sources: { openmaptiles: { type: 'vector', url: openMapTiles } },
    // Its one sprite has no id, so icon names lose their prefix.
    layers: JSON.parse(JSON.stringify(layers).replaceAll('"base:', '"'))
      .filter(({ id }) => !id.startsWith('slot-'))
      .map((layer) => (layer.id === 'poi' ? strengthenPois(layer) : layer)),
  };
}

/** Shelters, water and hospitals are too faint in the package's styles. */
const strengthenPois = (layer) => ({
  ...layer,
  minzoom: 16,
  paint: { ...layer.paint, 'icon-opacity': 0.85, 'text-opacity': 0.85 },
});

/** Shaded relief under the land of the low zooms, fading out where the vector map has enough to show. */
function addRelief(style, paint) {
  const [background, ...others] = style.layers;
  const strength = paint['raster-opacity'];
  const relief = {
    id: 'relief',
    type: 'raster',
    source: 'ne2_shaded',
    maxzoom: 7,
    paint: { ...paint, 'raster-opacity': ['interpolate', ['linear'], ['zoom'], 0, strength, 4, strength, 7, 0] },
  };
  return {
    ...style,
    sources: { ...style.sources, ne2_shaded: { type: 'raster', tiles: [reliefTiles], tileSize: 256, maxzoom: 6 } },
    layers: [background, relief, ...others],
  };
}

/** The dark themes' own labels are too faint to read outdoors. */
const lightLabels = (label, boundary) => ({
  label,
  boundary,
  labelHousenumber: label,
  labelPoi: label,
  labelSymbol: label,
  labelWater: label,
});

const greyRelief = { 'raster-saturation': -1, 'raster-opacity': 0.25 };
const darkRelief = { 'raster-saturation': -1, 'raster-brightness-max': 0.4, 'raster-opacity': 0.15 };

export function makeStyles() {
  removePublicFolder('styles');
  const styles = {
    'ofm-bright': addRelief(makeOpenMapTilesStyle('OpenFreeMap Bright', 'colorful'), { 'raster-opacity': 0.5 }),
    'ofm-positron': addRelief(makeOpenMapTilesStyle('OpenFreeMap Positron', 'positrino'), greyRelief),
    'ofm-dark': addRelief(
      makeOpenMapTilesStyle('OpenFreeMap Dark', 'positrino-dark', lightLabels('#c4c4c8', '#68686e')),
      darkRelief,
    ),
    'ofm-fiord': addRelief(
      makeOpenMapTilesStyle('OpenFreeMap Fiord', 'fnord', lightLabels('#dbe2f2', '#8d9cc4')),
      darkRelief,
    ),
    'osm-bright': makeOpenMapTilesStyle('OSM Bright', 'colorful'),
    positron: makeOpenMapTilesStyle('Positron', 'positrino'),
  };
  for (const [name, buildStyle] of Object.entries({ colorful, eclipse, graybeard, neutrino, shadow })) {
    styles[`versatiles-${name}`] = makeShortbreadStyle(buildStyle);
  }
  for (const [name, style] of Object.entries(styles)) writePublicFile(`styles/${name}.json`, JSON.stringify(style));
}
