/**
 * The twelve styles of points and lines that come from OpenStreetMap through Overpass servers: how each is asked for, what
 * its features are made of, and how they are drawn.
 */
import type { Feature, LineString, MultiLineString, Point } from 'geojson';
import type { LineLayerSpecification, SymbolLayerSpecification } from 'maplibre-gl';
import { formatElevation } from '../../core/geo/elevations';
import { splitPointRuns } from '../../core/geo/geo-helpers';
import { boldFont, byZoom, hasName, poiLabelPaint } from '../tweaks/palette';

/**
 * A new key also needs an entry in `overpassStyles`: the cast at the end of that table keeps the
 * compiler from noticing a missing one.
 */
export type OverpassStyleKey =
  | 'peaks'
  | 'fishing'
  | 'boatlaunches'
  | 'parking'
  | 'powerlines'
  | 'watersources'
  | 'trailheads'
  | 'passes'
  | 'caves'
  | 'aviation'
  | 'sar'
  | 'crossings';

/**
 * The keys define `PoiKind`, and the icon layer builds its image name from them, as in
 * `ql-ico-peak`. A new kind therefore needs an image of that name besides its color.
 */
const poiKindColors = {
  peak: '#7c2d12',
  fishing: '#0e7490',
  boat: '#1d4ed8',
  parking: '#2563eb',
  spring: '#2563eb',
  drinking: '#0891b2',
  hotspring: '#dc2626',
  waterfall: '#0b7fd4',
  trailhead: '#b45309',
  pass: '#7c2d12',
  cave: '#57534e',
  helipad: '#0891b2',
  airstrip: '#475569',
  shelter: '#15803d',
  rescue: '#ea580c',
  lookout: '#92400e',
  phone: '#dc2626',
  ranger: '#166534',
  ford: '#d97706',
  dam: '#475569',
};
export type PoiKind = keyof typeof poiKindColors;

type PoiPoint = Feature<Point, { _oid: string; kind: PoiKind; name: string; color: string }>;
type PowerLine = Feature<LineString | MultiLineString, { name: string; _oid: string }>;
/** `_oid` names the element of OpenStreetMap, as in `node/123`. */
export type PoiFeature = PoiPoint | PowerLine;

/**
 * Both are optional, so a place has to be checked before use.
 */
type Place = { lat?: number; lon?: number };
type Tags = Record<string, string | undefined>;
/**
 * Which position is filled depends on the element and the output asked for: nodes have `lat` and
 * `lon`, `out center` gives ways and relations a `center`, and `out geom` gives ways a `geometry`.
 */
export type OverpassElement = Place & {
  type: string;
  id: number;
  center?: Place;
  tags?: Tags;
  geometry?: (Place | null)[];
};

type PoiLayer = LineLayerSpecification | SymbolLayerSpecification;

type OverpassStyle = {
  /** The Overpass QL text for a box: south, west, north and east, joined by commas. */
  query: (box: string) => string;
  /** The most elements that an answer may have. */
  limit: number;
  /**
   * May return fewer features than it gets elements: those without a usable position or a matching
   * rule are left out.
   */
  toFeatures: (elements: readonly OverpassElement[]) => PoiFeature[];
  layers: (source: string) => PoiLayer[];
};

/** The kind and the name of an element without one; null when it isn't one of the style's. */
type Rule = (tags: Tags) => [kind: PoiKind, defaultName: string] | null;

/** The unit stays as it was when the name was made. */
function nameWithElevation(name: string, { ele = '' }: Tags): string {
  // parseFloat reads the leading number and ignores what follows, so ` 1999.5m` gives 1999.5. A
  // missing tag becomes an empty text, then NaN, and the name stays without an elevation.
  const metres = Number.parseFloat(ele);
  if (!Number.isFinite(metres)) return name;
  return `${name} · ${formatElevation(metres)}`;
}

/**
 * Turns each element into one feature or none; flatMap drops the empty lists. The rule sees only
 * the tags, so the same function serves every style made by `pointStyle`.
 */
function osmPointFeatures(elements: readonly OverpassElement[], rule: Rule): PoiPoint[] {
  return elements.flatMap(({ type, id, lat, lon, center, ...element }): PoiPoint[] => {
    const tags = element.tags ?? {};
    // The element's own coordinates win over its center. Testing the type rather than the truth
    // keeps points at latitude or longitude 0.
    const place = typeof lat === 'number' && typeof lon === 'number' ? { lat, lon } : center;
    const found = rule(tags);
    if (typeof place?.lat !== 'number' || typeof place.lon !== 'number' || !found) return [];
    const [kind, defaultName] = found;
    // An empty `name` tag falls back to the default too. For parking the default is itself empty,
    // so a car park without a name gets an empty one.
    const ownName = tags.name || defaultName;
    // Only these two kinds carry an elevation: a saddle with ` 1999.5m` reads `Saddle · 2000 m`
    // when the unit is metres.
    const name = kind === 'peak' || kind === 'pass' ? nameWithElevation(ownName, tags) : ownName;
    return [
      {
        type: 'Feature',
        geometry: { type: 'Point', coordinates: [place.lon, place.lat] },
        properties: { _oid: `${type}/${id}`, kind, name, color: poiKindColors[kind] },
      },
    ];
  });
}

/**
 * Keeps a way in one feature even when points are missing from its geometry: each unbroken run
 * becomes a line of its own. Elements that aren't ways, and ways with no usable run, give nothing.
 */
function toPowerLineFeatures(elements: readonly OverpassElement[]): PowerLine[] {
  return elements.flatMap(({ type, id, geometry, tags }): PowerLine[] => {
    const lines = type === 'way' ? splitPointRuns(geometry ?? []) : [];
    if (lines.length === 0) return [];
    return [
      {
        type: 'Feature',
        properties: { name: tags?.name ?? '', _oid: `${type}/${id}` },
        geometry:
          lines.length === 1
            ? { type: 'LineString', coordinates: lines[0] }
            : { type: 'MultiLineString', coordinates: lines },
      },
    ];
  });
}

/**
 * Icons and labels are separate layers so that they can behave differently when crowded. Icons
 * always draw and don't push labels aside, while a label may be hidden by a collision and leave
 * its icon standing. The style key in the ids keeps them unique on the map.
 */
function poiPointLayers(source: string, style: OverpassStyleKey): PoiLayer[] {
  return [
    {
      id: `ql-op-${style}-icon`,
      type: 'symbol',
      source,
      minzoom: 6,
      layout: {
        'icon-image': ['concat', 'ql-ico-', ['get', 'kind']],
        'icon-size': byZoom(6, 0.26, 10, 0.36, 12, 0.55, 14, 0.8, 16, 0.98),
        'icon-allow-overlap': true,
        'icon-ignore-placement': true,
      },
      paint: { 'icon-opacity': 1 },
    },
    {
      id: `ql-op-${style}-label`,
      type: 'symbol',
      source,
      minzoom: 6,
      filter: hasName,
      layout: {
        'text-field': ['get', 'name'],
        'text-font': boldFont,
        'text-offset': [0, 1.45],
        'text-anchor': 'top',
        'text-size': byZoom(8, 7, 12, 8.5, 15, 10.5),
      },
      paint: poiLabelPaint,
    },
  ];
}

/**
 * The casing comes first and so lies under the dashed line. It is wider at each zoom given, 5
 * against 3 at zoom 18, which leaves a pale edge and fills the gaps between dashes. The ids are
 * fixed, so only one style can use these layers.
 */
const powerLineLayers = (source: string): PoiLayer[] => [
  {
    id: 'ql-power-casing',
    type: 'line',
    source,
    paint: { 'line-color': '#fde8d7', 'line-opacity': 0.8, 'line-width': byZoom(10, 2.2, 14, 3.2, 18, 5) },
  },
  {
    id: 'ql-power',
    type: 'line',
    source,
    paint: {
      'line-color': '#e8590c',
      'line-dasharray': [7, 2, 1.5, 2],
      'line-width': byZoom(10, 1, 14, 1.8, 18, 3),
    },
  },
];

// The first rule that matches counts.

const outdoorPoi: Rule = ({ natural, amenity, leisure }) => {
  // Shared by several styles, so the order decides for elements with tags of more than one: a
  // slipway also tagged as parking becomes `parking`, even when it was found through
  // `boatlaunches`.
  if (natural === 'peak') return ['peak', 'Peak'];
  if (amenity === 'parking') return ['parking', ''];
  if (leisure === 'slipway') return ['boat', 'Boat launch'];
  if (leisure === 'marina') return ['boat', 'Marina'];
  return [leisure === 'fishing' ? 'fishing' : 'boat', 'Fishing spot'];
};

/**
 * The waterfall is tested first: a spring that is also one takes the waterfall's icon. Hot springs
 * come before plain springs because `hot_spring=yes` may stand on an element with
 * `natural=spring`.
 */
const waterSource: Rule = ({ waterway, natural, hot_spring, amenity }) => {
  if (waterway === 'waterfall') return ['waterfall', 'Waterfall'];
  if (natural === 'hot_spring' || hot_spring === 'yes') return ['hotspring', 'Hot spring'];
  if (amenity === 'drinking_water') return ['drinking', 'Drinking water'];
  return natural === 'spring' ? ['spring', 'Spring'] : null;
};

/**
 * Has no null case, since the query asks for just these three values of `aeroway`. Airports and
 * airstrips share a kind and differ only in the default name.
 */
const airfield: Rule = ({ aeroway }) =>
  aeroway === 'helipad' ? ['helipad', 'Helipad'] : ['airstrip', aeroway === 'aerodrome' ? 'Airport' : 'Airstrip'];

/**
 * A tower that also serves as a shelter counts as a lookout. The rule needn't look at the type of
 * tower, because the query already asks for observation towers only.
 */
const rescuePoint: Rule = ({ emergency, amenity, man_made }) => {
  if (emergency === 'mountain_rescue') return ['rescue', 'Mountain rescue'];
  if (emergency === 'phone') return ['phone', 'Emergency phone'];
  if (amenity === 'ranger_station') return ['ranger', 'Ranger station'];
  if (man_made === 'tower') return ['lookout', 'Lookout tower'];
  return amenity === 'shelter' ? ['shelter', 'Shelter'] : null;
};

/**
 * Whatever is neither weir nor dam must have matched the ford statements of the query. A weir with
 * `ford=yes` is therefore shown as a dam.
 */
const crossing: Rule = ({ waterway }) => {
  if (waterway === 'weir') return ['dam', 'Weir'];
  return waterway === 'dam' ? ['dam', 'Dam'] : ['ford', 'Ford'];
};

/** `output` ends with the limit. */
const makeQuery = (statements: readonly string[], output: string): Pick<OverpassStyle, 'query' | 'limit'> => ({
  // The parentheses form a union, in which an element matching several statements appears once.
  // From `center 500` come both the closing `out center 500;` and the limit 500, so the two can't
  // drift apart.
  query: (box) => `(${statements.map((statement) => `${statement}(${box});`).join('')});out ${output};`,
  limit: Number(output.split(' ').at(-1)),
});

/**
 * Builds a whole table entry from a rule and its query. The output needs `center` once a statement
 * can find ways or relations; styles that ask for nodes alone do with a bare number.
 */
const pointStyle = (
  style: OverpassStyleKey,
  rule: Rule,
  output: string,
  ...statements: string[]
): [OverpassStyleKey, OverpassStyle] => [
  style,
  {
    ...makeQuery(statements, output),
    toFeatures: (elements) => osmPointFeatures(elements, rule),
    layers: (source) => poiPointLayers(source, style),
  },
];

/** In the order in which they are stored and exported. */
export const overpassStyles = Object.fromEntries([
  pointStyle('peaks', outdoorPoi, 'center 500', 'node["natural"="peak"]'),
  pointStyle('fishing', outdoorPoi, 'center 400', 'nwr["leisure"="fishing"]'),
  pointStyle('boatlaunches', outdoorPoi, 'center 400', 'nwr["leisure"="slipway"]', 'nwr["leisure"="marina"]'),
  pointStyle('parking', outdoorPoi, 'center 600', 'nwr["amenity"="parking"]'),
  [
    'powerlines',
    {
      ...makeQuery(['way["power"="line"]', 'way["power"="minor_line"]'], 'geom 800'),
      toFeatures: toPowerLineFeatures,
      layers: powerLineLayers,
    },
  ],
  pointStyle(
    'watersources',
    waterSource,
    'center 500',
    'node["natural"="spring"]',
    'nwr["natural"="hot_spring"]',
    'node["amenity"="drinking_water"]',
    'nwr["waterway"="waterfall"]',
  ),
  pointStyle(
    'trailheads',
    () => ['trailhead', 'Trailhead'],
    'center 400',
    'node["highway"="trailhead"]',
    'nwr["information"="trailhead"]',
  ),
  pointStyle(
    'passes',
    ({ natural }) => ['pass', natural === 'saddle' ? 'Saddle' : 'Pass'],
    '400',
    'node["mountain_pass"="yes"]',
    'node["natural"="saddle"]',
  ),
  pointStyle('caves', () => ['cave', 'Cave'], '400', 'node["natural"="cave_entrance"]'),
  pointStyle(
    'aviation',
    airfield,
    'center 300',
    'nwr["aeroway"="helipad"]',
    'nwr["aeroway"="airstrip"]',
    'nwr["aeroway"="aerodrome"]',
  ),
  pointStyle(
    'sar',
    rescuePoint,
    'center 400',
    'nwr["amenity"="shelter"]["shelter_type"!~"public_transport|sun_shelter"]',
    'nwr["emergency"="mountain_rescue"]',
    'node["emergency"="phone"]',
    'nwr["amenity"="ranger_station"]',
    'nwr["man_made"="tower"]["tower:type"~"observation|fire_observation",i]',
  ),
  pointStyle(
    'crossings',
    crossing,
    'center 400',
    'node["ford"="yes"]',
    'way["ford"="yes"]',
    'nwr["waterway"="dam"]',
    'nwr["waterway"="weir"]',
  ),
]) as Record<OverpassStyleKey, OverpassStyle>;

/**
 * Follows the order of the table, because object keys that aren't integers keep their insertion
 * order.
 */
export const overpassStyleKeys = Object.keys(overpassStyles) as OverpassStyleKey[];

/**
 * Looks at own keys only, so inherited names such as `constructor` aren't taken for styles when
 * the keys come from a file.
 */
export const isOverpassStyle = (key: string): key is OverpassStyleKey => Object.hasOwn(overpassStyles, key);
