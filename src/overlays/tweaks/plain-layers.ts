/** The layers of the tweaks that are drawn from vector tiles in the Shortbread schema, from the bottom to the top. */
import type {
  ExpressionSpecification,
  FillLayerSpecification,
  LineLayerSpecification,
  SymbolLayerSpecification,
} from 'maplibre-gl';
import { preferredName } from '../../map/renderer/label-language';
import {
  boldFont,
  borderLabelPaint,
  borderLinePaint,
  byZoom,
  hasName,
  poiLabelPaint,
  type RoadClass,
  regularFont,
  roadClassPalette,
  roadLabelPaint,
  softHaloPaint,
  trailLabelPaint,
  unpavedSurfaces,
} from './palette';
import type { StyleTweak } from './tweak-choice';

/**
 * A layer on a vector source has to name its source layer, so the field is made mandatory here.
 */
type PlainLayer = (FillLayerSpecification | LineLayerSpecification | SymbolLayerSpecification) & {
  'source-layer': string;
};
/**
 * The condition makes TypeScript go through the union member by member. A plain Omit on the union
 * would keep just the fields that the three layer types share.
 */
type Unbound<Layer> = Layer extends PlainLayer ? Omit<Layer, 'source'> : never;
type TileLayer = Unbound<PlainLayer>;
type Filter = ExpressionSpecification;

/**
 * The values are given as one string, split at single spaces: 'rail subway' becomes ['rail',
 * 'subway']. A feature without the field yields null, which is in no such list, so it doesn't
 * match.
 */
const oneOf = (field: string, values: string): Filter => ['in', ['get', field], ['literal', values.split(' ')]];
const is = (field: string, value: string | number | boolean): Filter => ['==', ['get', field], value];
/**
 * A feature that lacks the field passes, since null differs from the value. That is why a border
 * without a maritime property is still drawn.
 */
const isNot = (field: string, value: string | number | boolean): Filter => ['!=', ['get', field], value];
const both = (...filters: Filter[]): Filter => ['all', ...filters];

const isUnpaved: Filter = ['in', ['get', 'surface'], ['literal', unpavedSurfaces]];
/**
 * A road counts as paved unless its surface is listed as unpaved, so one with no surface at all
 * stays here. Those turned away are picked up by the filter for tracks.
 */
const pavedRoads = (kinds: string): Filter => both(oneOf('kind', kinds), ['!', isUnpaved]);

// Lines

type LineLook = LineLayerSpecification['paint'] & { cap?: 'butt' | 'round' };

/** Of roads, trails and rivers. */
const way = (id: string, sourceLayer: string, filter: Filter, { cap = 'round', ...paint }: LineLook): TileLayer => ({
  id,
  type: 'line',
  'source-layer': sourceLayer,
  filter,
  layout: { 'line-join': 'round', 'line-cap': cap },
  paint,
});

/**
 * Without a layout, lines keep the renderer's defaults of mitred joins and butt caps, which leave
 * short dashes at their true length.
 */
const edge = (id: string, sourceLayer: string, filter: Filter, paint: LineLayerSpecification['paint']): TileLayer => ({
  id,
  type: 'line',
  'source-layer': sourceLayer,
  filter,
  paint,
});

/** A layer of two classes of roads gives features of the second class that class's value. */
const ofClass = (value: 'ink' | 'edge' | 'opacity', first: RoadClass, second: RoadClass): ExpressionSpecification => [
  'case',
  is('kind', second),
  roadClassPalette[second][value],
  roadClassPalette[first][value],
];

/**
 * Shared by footpaths and cycleways. The casing under both has the same zoom stops and is 1.2
 * wider at each, for example 2.4 against 1.2 at zoom 13, so a change here needs the same change
 * there.
 */
const trailWidth = byZoom(9, 0.6, 13, 1.2, 16, 2.16, 18, 4.2);

// Labels and icons

type TextLook = {
  /**
   * Kept apart from the paint because the renderer takes the text size as a layout property.
   */
  size: ExpressionSpecification;
  paint: SymbolLayerSpecification['paint'];
  layout?: SymbolLayerSpecification['layout'];
};

/**
 * The given layout is spread last, so a caller can replace the defaults: the names of places swap
 * the regular font for the bold one this way.
 */
const names = (id: string, sourceLayer: string, filter: Filter, { size, paint, layout }: TextLook): TileLayer => ({
  id,
  type: 'symbol',
  'source-layer': sourceLayer,
  filter,
  layout: { 'text-field': preferredName(), 'text-font': regularFont, 'text-size': size, ...layout },
  paint,
});

/**
 * Roads are chosen by kind alone, whatever their surface: a gravel residential road is drawn as a
 * track but gets its name from the tweak of the side streets.
 */
const wayNames = (id: string, kinds: string, size: ExpressionSpecification, paint: TextLook['paint']): TileLayer =>
  names(id, 'street_labels', oneOf('kind', kinds), {
    size,
    paint,
    layout: { 'symbol-placement': 'line', 'text-anchor': 'center' },
  });

/** Icons with the names of the places below them. */
function places(
  id: string,
  filter: Filter,
  icon: string | ExpressionSpecification,
  iconSize: ExpressionSpecification,
  text: { offset: number; size: ExpressionSpecification },
): TileLayer[] {
  // The offset is in ems, not pixels, so the gap grows with the text: 1.45 at a size of 8.5 puts
  // the top of the name about 12 pixels below the point.
  const layout = { 'text-font': boldFont, 'text-offset': [0, text.offset], 'text-anchor': 'top' } as const;
  // The icon shows even where it overlaps others and holds no room against them, while the name
  // below it still gives way on collision. A place with an empty name therefore keeps its icon and
  // merely loses the label.
  return [
    {
      id: `${id}-icon`,
      type: 'symbol',
      'source-layer': 'pois',
      minzoom: 6,
      filter,
      layout: {
        'icon-image': icon,
        'icon-size': iconSize,
        'icon-allow-overlap': true,
        'icon-ignore-placement': true,
      },
      paint: { 'icon-opacity': 1 },
    },
    {
      ...names(`${id}-label`, 'pois', both(filter, hasName), {
        size: text.size,
        paint: poiLabelPaint,
        layout: layout as unknown as SymbolLayerSpecification['layout'],
      }),
      minzoom: 6,
    },
  ];
}

// The tweaks

const sideStreets = pavedRoads('residential unclassified living_street service pedestrian busway bus_guideway');
/**
 * The groups of paved roads share no kind, so a road is drawn by one pair of casing and line and
 * not by two.
 */
const middleRoads = pavedRoads('secondary tertiary');
const primaryRoads = pavedRoads('primary');
const highways = pavedRoads('motorway trunk');
const rails = oneOf('kind', 'rail light_rail subway narrow_gauge funicular');
/**
 * Borders at sea are left out. A border without the maritime property counts as one on land.
 */
const countryBorders = both(is('admin_level', 2), isNot('maritime', true));
const stateBorders = is('admin_level', 4);
/**
 * Basins are filled and get a shore, but the label layer of the water tweak has a shorter list of
 * kinds without them.
 */
const lakes = oneOf('kind', 'water river reservoir basin');
/**
 * Stretches in tunnels are left out, and a river without a tunnel property counts as open.
 */
const rivers = both(oneOf('kind', 'river canal'), isNot('tunnel', true));
const streams = both(oneOf('kind', 'stream ditch'), isNot('tunnel', true));
/**
 * The trails without the cycleways, which get a line of their own colour. The casing uses the
 * wider list and so lies under both.
 */
const footpaths = oneOf('kind', 'path footway steps');
const trails = oneOf('kind', 'path footway steps cycleway');
/** What vehicles use: most trails are unpaved too. */
const tracks: Filter = ['any', is('kind', 'track'), both(isUnpaved, ['!', trails])];

const camps = oneOf('tourism', 'camp_site caravan_site alpine_hut wilderness_hut');
const views = oneOf('tourism', 'viewpoint picnic_site');
const eatingPlaces = oneOf('amenity', 'restaurant fast_food cafe bar pub');
const shops = oneOf('shop', 'supermarket convenience bakery butcher alcohol outdoor sports general');
/**
 * The groups can overlap, as a feature may have both an amenity and a shop. The icon expression of
 * the businesses tweak settles which one wins.
 */
const businesses: Filter = ['any', eatingPlaces, is('amenity', 'fuel'), shops];
const emergencyPlaces = oneOf('amenity', 'hospital clinic doctors dentist pharmacy police fire_station');

const placeIconSize = byZoom(12, 0.58, 14, 0.74, 16, 1.01);
const placeName = { offset: 1.45, size: byZoom(12, 7.5, 14, 8.5, 16, 10.5) };
/**
 * Shared by the labels of both border levels. The state labels spread its layout and add letter
 * spacing, so a new layout property here reaches them as well.
 */
const borderName = { paint: borderLabelPaint, layout: { 'text-transform': 'uppercase' } } as const;

/**
 * The number is the text and the box is an icon fitted around it, with the padding given as top,
 * right, bottom, left. The shields follow the road but stay upright, because text and icon are
 * both aligned to the viewport. As the text isn't optional, no empty box is left when the number
 * finds no room. The image is the one registered under the same id in the icon module.
 */
const routeShields: TileLayer = {
  id: 'ql-highway-shield',
  type: 'symbol',
  'source-layer': 'street_labels',
  filter: both(oneOf('kind', 'motorway trunk primary'), ['has', 'ref']),
  layout: {
    'text-field': ['get', 'ref'],
    'text-font': boldFont,
    'text-size': byZoom(6, 10, 12, 12),
    'text-optional': false,
    'symbol-placement': 'line',
    'symbol-spacing': 320,
    'text-rotation-alignment': 'viewport',
    'text-pitch-alignment': 'viewport',
    'icon-rotation-alignment': 'viewport',
    'icon-pitch-alignment': 'viewport',
    'icon-image': 'ql-shield-box',
    'icon-text-fit': 'both',
    'icon-text-fit-padding': [2, 4, 1, 4],
  },
  paint: { 'text-color': '#000000', 'text-halo-width': 0 },
};

/**
 * The entries are functions, so label languages and palette paints are asked for at each call and
 * not once at loading. The record is partial: a tweak without an entry has no plain layers. Within
 * a list, later layers are drawn over earlier ones.
 */
const tweaks: Partial<Record<StyleTweak, () => TileLayer[]>> = {
  // Both layers fade in between zoom 14 and 15. The outline is a line layer of its own so that its
  // width can grow with the zoom, which the outline of a fill can't.
  buildings: () => [
    {
      id: 'ql-buildings',
      type: 'fill',
      'source-layer': 'buildings',
      paint: { 'fill-color': '#cfc6b0', 'fill-antialias': true, 'fill-opacity': byZoom(14, 0, 15, 0.85) },
    },
    {
      id: 'ql-buildings-outline',
      type: 'line',
      'source-layer': 'buildings',
      paint: {
        'line-color': '#7a6f57',
        'line-opacity': byZoom(14, 0, 15, 0.9),
        'line-width': byZoom(15, 0.4, 18, 1.4),
      },
    },
  ],
  // Both casings come before both lines, so at a junction the edge of one road doesn't cut through
  // the colour of another. A casing is 1.2 wider than its line at each stop, which leaves 0.6 on
  // either side. In the minor layer just 'service' gets the second class; the other kinds fall
  // back to 'minor'.
  allroads: () => [
    way('ql-minor-casing', 'streets', sideStreets, {
      'line-color': roadClassPalette.minor.edge,
      'line-width': byZoom(10, 1.86, 14, 2.88, 18, 6.9),
    }),
    way('ql-midroad-casing', 'streets', middleRoads, {
      'line-color': ofClass('edge', 'secondary', 'tertiary'),
      'line-width': byZoom(6, 1.86, 10, 2.64, 14, 3.84, 18, 8.7),
    }),
    way('ql-minor', 'streets', sideStreets, {
      'line-color': ofClass('ink', 'minor', 'service'),
      'line-opacity': ofClass('opacity', 'minor', 'service'),
      'line-width': byZoom(10, 0.66, 14, 1.68, 18, 5.7),
    }),
    way('ql-midroad', 'streets', middleRoads, {
      'line-color': ofClass('ink', 'secondary', 'tertiary'),
      'line-opacity': ofClass('opacity', 'secondary', 'tertiary'),
      'line-width': byZoom(6, 0.66, 10, 1.44, 14, 2.64, 18, 7.5),
    }),
    wayNames(
      'ql-allroads-name',
      'residential unclassified living_street pedestrian service',
      byZoom(13, 9.5, 17, 12),
      roadLabelPaint('minor'),
    ),
    wayNames('ql-midroad-name', 'secondary tertiary', byZoom(13, 9.5, 17, 12), roadLabelPaint('secondary')),
  ],
  // Here each casing is followed by its own line, with the motorways and trunk roads after the
  // primary roads, so they cover these where they meet, edge included. Shields and names come
  // last, above the lines.
  highways: () => [
    way('ql-primary-casing', 'streets', primaryRoads, {
      'line-color': roadClassPalette.primary.edge,
      'line-width': byZoom(4, 1.86, 6, 2.22, 10, 3, 14, 4.2, 18, 9.3),
    }),
    way('ql-primary', 'streets', primaryRoads, {
      'line-color': roadClassPalette.primary.ink,
      'line-width': byZoom(4, 0.66, 6, 1.02, 10, 1.8, 14, 3, 18, 8.1),
    }),
    way('ql-highway-casing', 'streets', highways, {
      'line-color': ofClass('edge', 'motorway', 'trunk'),
      'line-width': byZoom(2, 1.86, 6, 2.4, 10, 3.36, 14, 4.68, 18, 10.5),
    }),
    way('ql-highway', 'streets', highways, {
      'line-color': ofClass('ink', 'motorway', 'trunk'),
      'line-width': byZoom(2, 0.66, 6, 1.2, 10, 2.16, 14, 3.48, 18, 9.3),
    }),
    routeShields,
    wayNames('ql-highway-name', 'motorway trunk', byZoom(10, 10, 15, 13), roadLabelPaint('motorway')),
    wayNames('ql-primary-name', 'primary', byZoom(10, 10, 15, 13), roadLabelPaint('primary')),
  ],
  // Dash lengths are multiples of the line width. At zoom 16 the white layer is 5.6 wide, so a tie
  // is about 1.1 long with some 12.3 between ties. It is wider than the black base, so the ties
  // stick out on both sides.
  railways: () => [
    edge('ql-rail-base', 'streets', rails, {
      'line-color': '#111111',
      'line-width': byZoom(4, 0.7, 8, 1.12, 13, 1.82, 16, 2.8),
    }),
    edge('ql-rail-hatch', 'streets', rails, {
      'line-color': '#ffffff',
      'line-dasharray': [0.2, 2.2], // reads as ties
      'line-width': byZoom(4, 1.4, 8, 2.1, 13, 3.5, 16, 5.6),
    }),
  ],
  // The two label filters complement each other: level 4 goes to the state labels, and what is
  // left, even without a level, to the general ones. Lines of states wait for zoom 7, but their
  // labels have no such limit.
  borders: () => [
    edge('ql-border-country-casing', 'boundaries', countryBorders, borderLinePaint('country', true)),
    edge('ql-border-country', 'boundaries', countryBorders, borderLinePaint('country', false)),
    {
      ...edge('ql-border-state-casing', 'boundaries', stateBorders, borderLinePaint('state', true)),
      minzoom: 7,
    },
    { ...edge('ql-border-state', 'boundaries', stateBorders, borderLinePaint('state', false)), minzoom: 7 },
    names('ql-border-label', 'boundary_labels', isNot('admin_level', 4), { size: byZoom(3, 10, 8, 14), ...borderName }),
    names('ql-border-label-state', 'boundary_labels', stateBorders, {
      size: byZoom(4, 10, 8, 14, 12, 17),
      paint: borderLabelPaint,
      layout: { ...borderName.layout, 'text-letter-spacing': 0.08 },
    }),
  ],
  // The ocean has a source layer of its own and needs no filter. Shore and fill share one filter,
  // so each filled lake also gets its edge.
  water: () => [
    {
      id: 'ql-water-ocean',
      type: 'fill',
      'source-layer': 'ocean',
      paint: { 'fill-color': '#1e90ff', 'fill-opacity': 0.22 },
    },
    {
      id: 'ql-water-fill',
      type: 'fill',
      'source-layer': 'water_polygons',
      filter: lakes,
      paint: { 'fill-color': '#1e90ff', 'fill-opacity': 0.38 },
    },
    edge('ql-water-shore', 'water_polygons', lakes, {
      'line-color': '#0b62c4',
      'line-width': byZoom(2, 0.5, 8, 0.8, 14, 1.8, 18, 3),
    }),
    names('ql-water-label', 'water_polygons', oneOf('kind', 'water river reservoir'), {
      size: byZoom(8, 10, 14, 13),
      paint: softHaloPaint('#0b5394'),
    }),
  ],
  // The translucent white casing is 1 wider than the river at each stop. Streams have no casing
  // and a lighter blue.
  rivers: () => [
    way('ql-river-casing', 'water_lines', rivers, {
      'line-color': '#ffffff',
      'line-opacity': 0.4,
      'line-width': byZoom(2, 1.48, 6, 1.8, 10, 2.6, 14, 3.8, 18, 6.6),
    }),
    way('ql-river', 'water_lines', rivers, {
      'line-color': '#0b7fd4',
      'line-width': byZoom(2, 0.48, 6, 0.8, 10, 1.6, 14, 2.8, 18, 5.6),
    }),
    way('ql-stream', 'water_lines', streams, {
      'line-color': '#2f9be8',
      'line-width': byZoom(10, 0.9, 14, 2.2, 18, 4.5),
    }),
  ],
  // The dashes need butt caps. Round caps add half a line width at both ends of a dash, which
  // would shrink a gap of 1.5 widths to 0.5. The helper takes `cap` out of the look and puts it
  // into the layout, as it is no paint property. The casing isn't dashed, so it shows through the
  // gaps.
  trails: () => [
    way('ql-trail-casing', 'streets', trails, {
      'line-color': '#ffffff',
      'line-opacity': 0.55,
      'line-width': byZoom(9, 1.8, 13, 2.4, 16, 3.36, 18, 5.4),
    }),
    way('ql-trail', 'streets', footpaths, {
      'line-color': '#2f9e4f',
      'line-opacity': 1,
      'line-dasharray': [2.5, 1.5],
      'line-width': trailWidth,
      cap: 'butt',
    }),
    way('ql-cycleway', 'streets', is('kind', 'cycleway'), {
      'line-color': '#8457d9',
      'line-opacity': 1,
      'line-dasharray': [3, 1.5],
      'line-width': trailWidth,
      cap: 'butt',
    }),
  ],
  // The casing keeps the default round caps, while the dashes on top are cut straight to keep
  // their gaps of two widths open.
  offroad: () => [
    way('ql-offroad-casing', 'streets', tracks, {
      'line-color': '#e0e0e0',
      'line-opacity': 0.55,
      'line-width': byZoom(8, 1.8, 12, 2.52, 15, 3.48, 18, 5.4),
    }),
    way('ql-offroad', 'streets', tracks, {
      'line-color': '#ff9500',
      'line-dasharray': [4, 2],
      'line-width': byZoom(8, 0.6, 12, 1.32, 15, 2.28, 18, 4.2),
      cap: 'butt',
    }),
  ],
  // Chosen by kind, so an unpaved road of another kind, though drawn by the offroad tweak, is not
  // named here.
  traillabels: () => [
    wayNames('ql-traillabel', 'path footway track cycleway', byZoom(12, 10, 17, 13), trailLabelPaint),
  ],
  camps: () => places('ql-camps', camps, 'ql-ico-camp', placeIconSize, placeName),
  // The filter lets through two values, so the fallback of the match stands for viewpoints alone.
  viewpoints: () =>
    places(
      'ql-view',
      views,
      ['match', ['get', 'tourism'], 'picnic_site', 'ql-ico-picnic', 'ql-ico-viewpoint'],
      placeIconSize,
      placeName,
    ),
  // The cases are tried in order: fuel, then food, then the shop icon for the rest. A café that is
  // also tagged as a bakery gets the food icon.
  businesses: () =>
    places(
      'ql-biz',
      businesses,
      ['case', is('amenity', 'fuel'), 'ql-ico-fuel', eatingPlaces, 'ql-ico-food', 'ql-ico-shop'],
      byZoom(13, 0.58, 15, 0.74, 17, 0.95),
      { offset: 1.35, size: byZoom(14, 9.5, 17, 12) },
    ),
  // Police and fire stations have icons of their own. The other five amenities of the filter share
  // the medical one.
  medical: () =>
    places(
      'ql-med',
      emergencyPlaces,
      ['match', ['get', 'amenity'], 'police', 'ql-ico-police', 'fire_station', 'ql-ico-fire', 'ql-ico-medical'],
      byZoom(12, 0.6, 15, 0.8, 17, 1.01),
      { offset: 1.35, size: byZoom(13, 10, 17, 12.5) },
    ),
};

/**
 * Binds the layers to the caller's source and marks each with its tweak in the metadata. A tweak
 * without an entry gives an empty list. Each layer is copied before these fields are added, so the
 * shared shield layer stays as it is.
 */
export const plainTweakLayers = (tweak: StyleTweak, source: string): PlainLayer[] =>
  (tweaks[tweak]?.() ?? []).map((layer) => ({ ...layer, source, metadata: { tweak } }) as PlainLayer);
