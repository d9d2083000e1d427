/** What the style tweaks are called and what their colours mean: the texts of the list and the legend. */
import { markForTranslation, translateText } from '../../core/i18n/translation';
import { borderColors, roadClassPalette } from './palette';
import {
  isStyleTweakOffered,
  type StyleTweak,
  styleTweakKeys,
  styleTweakKinds,
  type TweakDrawing,
} from './tweak-choice';

/** `first` is the colour of the swatch; `second` its edge, its ties, its background or the name of its icon. */
export type StyleTweakLegendRow = [
  kind: 'fill' | 'line' | 'dash' | 'rail' | 'label' | 'icon' | 'note',
  first: string | null,
  second: string | null,
  text: string,
];

type Texts = { label: string; group: string; icon: string; legend: StyleTweakLegendRow[] };

export type StyleTweakEntry = {
  key: StyleTweak;
  /** In the user's language. */
  readonly label: string;
  icon: string;
  /** In English, as are the texts of the legend. */
  group: string;
  core: boolean;
  special?: TweakDrawing;
  tag?: 'online';
  legend: StyleTweakLegendRow[];
};

const roads = markForTranslation('Roads & Rail');
const trails = markForTranslation('Trails & Offroad');
const terrain = markForTranslation('Terrain');
const water = markForTranslation('Water');
const structures = markForTranslation('Structures');
const boundaries = markForTranslation('Boundaries & Parks');
const places = markForTranslation('Places & Labels');
const safety = markForTranslation('Safety & SAR');
const utilities = markForTranslation('Utilities');
const groupOrder = [roads, trails, terrain, water, structures, boundaries, places, safety, utilities];

const { edge: borderEdge, line: borderLine } = borderColors;
const { motorway, trunk, primary, secondary, tertiary, minor } = roadClassPalette;

const note = (text: string): StyleTweakLegendRow => ['note', null, null, text];
const icon = (name: string, text: string): StyleTweakLegendRow => ['icon', null, name, text];

const texts: Record<StyleTweak, Texts> = {
  buildings: {
    label: markForTranslation('Highlight buildings'),
    group: structures,
    icon: 'buildings',
    legend: [
      ['fill', '#cfc6b0', '#7a6f57', markForTranslation('Building footprints in stone, with a dark earth outline')],
      note(markForTranslation('Drawn from the vector tiles, so it works over imagery and offline basemaps too.')),
      note(markForTranslation('Footprint geometry enters the tiles around z14 — zoom in to see it.')),
    ],
  },
  allroads: {
    label: markForTranslation('Draw all roads'),
    group: roads,
    icon: 'transport',
    legend: [
      [
        'line',
        secondary.ink,
        secondary.edge,
        markForTranslation('Secondary highways — yellow with a darker yellow edge'),
      ],
      ['line', tertiary.ink, tertiary.edge, markForTranslation('Tertiary roads — semi-transparent gray')],
      [
        'line',
        minor.ink,
        minor.edge,
        markForTranslation(
          'Residential, service & side streets — lighter semi-transparent gray, narrowest, with names',
        ),
      ],
      note(markForTranslation('Side-street geometry enters the tiles around z9–z12.')),
    ],
  },
  highways: {
    label: markForTranslation('Highlight highways'),
    group: roads,
    icon: 'transport',
    legend: [
      ['line', motorway.ink, motorway.edge, markForTranslation('Motorways — orange with a darker orange edge, widest')],
      ['line', trunk.ink, trunk.edge, markForTranslation('Trunk routes — tan yellow with a darker edge')],
      ['line', primary.ink, primary.edge, markForTranslation('Primary highways — yellow with a darker yellow edge')],
      [
        'label',
        '#000000',
        null,
        markForTranslation('Route shields (I-70, US-191…) — black numbers in a square white box — plus highway names'),
      ],
    ],
  },
  railways: {
    label: markForTranslation('Draw train tracks'),
    group: roads,
    icon: 'transport',
    legend: [['rail', '#111111', '#ffffff', markForTranslation('Railways — black with white cross-ties')]],
  },
  borders: {
    label: markForTranslation('Country & state borders'),
    group: boundaries,
    icon: 'boundaries',
    legend: [
      ['line', borderLine, borderEdge, markForTranslation('Country borders — solid white')],
      ['dash', borderLine, borderEdge, markForTranslation('State & province borders — dashed white')],
      note(
        markForTranslation(
          'State & province lines appear from zoom 7 in — the offline tiles carry no admin_level 4 below that. County lines aren’t in them at all (Shortbread carries admin_level 2 and 4 only), which is why “County lines” below is a separate bundled layer rather than part of this one.',
        ),
      ),
    ],
  },
  countylines: {
    label: markForTranslation('County / Provincial lines'),
    group: boundaries,
    icon: 'boundaries',
    legend: [
      [
        'dash',
        borderLine,
        borderEdge,
        markForTranslation(
          'US county (and equivalent) boundaries and Canadian province and territory boundaries — dashed white',
        ),
      ],
      note(
        markForTranslation(
          'Names are written along each boundary, so a line tells you what it divides without anything to tap. Bundled with the app, so it draws offline, at every zoom, over any basemap.',
        ),
      ),
    ],
  },
  parks: {
    label: markForTranslation('National & state parks'),
    group: boundaries,
    icon: 'publiclands',
    legend: [
      ['fill', '#16a34a', '#14532d', markForTranslation('National parks, monuments, lakeshores and recreation areas')],
      ['fill', '#4ade80', '#166534', markForTranslation('State parks and state recreation areas')],
      note(
        markForTranslation(
          'Boundaries and names from the USGS Protected Areas Database — 7,960 units, bundled with the app, so they draw offline over any basemap.',
        ),
      ),
    ],
  },
  water: {
    label: markForTranslation('Highlight water & lakes'),
    group: water,
    icon: 'usgsHydro',
    legend: [
      [
        'fill',
        '#1e90ff',
        '#0b62c4',
        markForTranslation('Lakes & reservoirs emphasized with dark shorelines, names labeled'),
      ],
    ],
  },
  rivers: {
    label: markForTranslation('Highlight rivers & streams'),
    group: water,
    icon: 'openseamap',
    legend: [['line', '#0b7fd4', '#ffffff', markForTranslation('Rivers & canals bold blue · streams lighter')]],
  },
  trails: {
    label: markForTranslation('Highlight trails & paths'),
    group: trails,
    icon: 'hiking',
    legend: [
      ['dash', '#2f9e4f', '#ffffff', markForTranslation('Hiking trails & paths — green dashed')],
      ['dash', '#8457d9', '#ffffff', markForTranslation('Cycleways & MTB routes — purple dashed')],
      note(markForTranslation('Trail geometry enters the tiles at z13 — zoom in if an area looks empty.')),
    ],
  },
  offroad: {
    label: markForTranslation('Highlight offroad & gravel'),
    group: trails,
    icon: 'track',
    legend: [
      [
        'dash',
        '#ff9500',
        '#e0e0e0',
        markForTranslation('Tracks + any road with an unpaved / gravel / dirt surface — orange dashed'),
      ],
    ],
  },
  contours: {
    label: markForTranslation('Contour lines'),
    group: terrain,
    icon: 'terrain',
    legend: [
      [
        'line',
        '#8b5a2b',
        null,
        markForTranslation(
          'Elevation contours with labeled index lines. The interval can be chosen. They are made live from terrain data, over any basemap.',
        ),
      ],
    ],
  },
  traillabels: {
    label: markForTranslation('Trail & offroad names'),
    group: trails,
    icon: 'hiking',
    legend: [
      [
        'label',
        '#000000',
        null,
        markForTranslation('Names along hiking trails, offroad tracks & cycleways (z13+) — black with a white outline'),
      ],
    ],
  },
  oceannames: {
    label: markForTranslation('Ocean & sea names'),
    group: water,
    icon: 'openseamap',
    legend: [
      [
        'label',
        '#0c4a6e',
        null,
        markForTranslation(
          'Oceans, seas, bays, straits and undersea features — offline, from Natural Earth and GeoNames',
        ),
      ],
      icon('sea-ocean', markForTranslation('Ocean')),
      icon('sea-sea', markForTranslation('Sea')),
      icon('sea-gulf', markForTranslation('Gulf')),
      icon('sea-bay', markForTranslation('Bay')),
      icon('sea-strait', markForTranslation('Strait')),
      icon('sea-channel', markForTranslation('Channel')),
      icon('sea-sound', markForTranslation('Sound')),
      icon('sea-inlet', markForTranslation('Inlet')),
      icon('sea-fjord', markForTranslation('Fjord')),
      icon('sea-lagoon', markForTranslation('Lagoon')),
      icon('sea-river', markForTranslation('River mouth / estuary')),
      icon('sea-reef', markForTranslation('Reef')),
      icon('sea-water', markForTranslation('Other named water')),
      icon('sea-undersea', markForTranslation('Undersea feature — trench, seamount, ridge, canyon')),
    ],
  },
  placenames: {
    label: markForTranslation('Town & city names'),
    group: places,
    icon: 'marker',
    legend: [
      [
        'label',
        '#0f172a',
        null,
        markForTranslation('Towns and cities from 1,000 people up — offline, from GeoNames. Downloads once (9 MB).'),
      ],
    ],
  },
  powerlines: {
    label: markForTranslation('Power lines'),
    group: utilities,
    icon: 'wrench',
    legend: [
      [
        'dash',
        '#e8590c',
        '#fde8d7',
        markForTranslation(
          'Electric transmission & distribution lines — signal-orange dash-dot, a hazard for low flight',
        ),
      ],
      note(markForTranslation('Loads live from OpenStreetMap (zoom ≥ 10); viewed areas are saved for offline reuse.')),
    ],
  },
  camps: {
    label: markForTranslation('Campgrounds & huts'),
    group: places,
    icon: 'marker',
    legend: [
      icon(
        'camp',
        markForTranslation('Campgrounds, caravan sites & backcountry huts (z14+) — offline from the map tiles'),
      ),
    ],
  },
  viewpoints: {
    label: markForTranslation('Viewpoints & picnic sites'),
    group: places,
    icon: 'marker',
    legend: [
      icon('viewpoint', markForTranslation('Viewpoints')),
      icon('picnic', markForTranslation('Picnic sites — offline from the map tiles')),
    ],
  },
  peaks: {
    label: markForTranslation('Mountain peaks & summits'),
    group: places,
    icon: 'terrain',
    legend: [
      icon('peak', markForTranslation('Peaks & summits, named with elevation (zoom ≥ 9)')),
      note(
        markForTranslation(
          'Loads live from OpenStreetMap; every area you view is saved on the device and keeps working offline.',
        ),
      ),
    ],
  },
  fishing: {
    label: markForTranslation('Fishing spots'),
    group: places,
    icon: 'openseamap',
    legend: [icon('fishing', markForTranslation('Fishing spots (zoom ≥ 10) — viewed areas saved for offline reuse'))],
  },
  boatlaunches: {
    label: markForTranslation('Boat launches & marinas'),
    group: places,
    icon: 'openseamap',
    legend: [
      icon(
        'boat',
        markForTranslation('Boat launches / slipways & marinas (zoom ≥ 9) — viewed areas saved for offline reuse'),
      ),
    ],
  },
  parking: {
    label: markForTranslation('Parking'),
    group: places,
    icon: 'transport',
    legend: [
      icon(
        'parking',
        markForTranslation('Parking lots & trailhead parking (zoom ≥ 14) — viewed areas saved for offline reuse'),
      ),
    ],
  },
  businesses: {
    label: markForTranslation('Businesses: food, fuel & shops'),
    group: places,
    icon: 'marker',
    legend: [
      icon('fuel', markForTranslation('Fuel / gas stations')),
      icon('food', markForTranslation('Restaurants, cafes & bars')),
      icon('shop', markForTranslation('Groceries, shops & outdoor stores (z14+) — offline from the map tiles')),
    ],
  },
  medical: {
    label: markForTranslation('Medical & emergency'),
    group: places,
    icon: 'warning',
    legend: [
      icon('medical', markForTranslation('Hospitals, clinics & pharmacies')),
      icon('police', markForTranslation('Police stations')),
      icon('fire', markForTranslation('Fire stations (z10+) — offline from the map tiles')),
    ],
  },
  watersources: {
    label: markForTranslation('Springs, water & waterfalls'),
    group: water,
    icon: 'usgsHydro',
    legend: [
      icon('spring', markForTranslation('Springs & drinking water')),
      icon('hotspring', markForTranslation('Hot springs')),
      icon('waterfall', markForTranslation('Waterfalls')),
      note(
        markForTranslation(
          'Loads live from OpenStreetMap; every area you view is saved on the device and works offline afterwards.',
        ),
      ),
    ],
  },
  trailheads: {
    label: markForTranslation('Trailheads'),
    group: trails,
    icon: 'hiking',
    legend: [
      icon(
        'trailhead',
        markForTranslation('Trailhead / trail access & staging points — viewed areas saved for offline reuse'),
      ),
    ],
  },
  passes: {
    label: markForTranslation('Mountain passes & saddles'),
    group: places,
    icon: 'terrain',
    legend: [
      icon(
        'pass',
        markForTranslation('Mountain passes & saddles, named with elevation — viewed areas saved for offline reuse'),
      ),
    ],
  },
  caves: {
    label: markForTranslation('Caves'),
    group: places,
    icon: 'marker',
    legend: [icon('cave', markForTranslation('Cave & cavern entrances — viewed areas saved for offline reuse'))],
  },
  aviation: {
    label: markForTranslation('Helipads & airstrips'),
    group: places,
    icon: 'marker',
    legend: [
      icon('helipad', markForTranslation('Helipads / helicopter landing sites')),
      icon('airstrip', markForTranslation('Backcountry airstrips & airfields — viewed areas saved for offline reuse')),
    ],
  },
  sar: {
    label: markForTranslation('SAR: shelters, rescue, lookouts & SOS'),
    group: safety,
    icon: 'warning',
    legend: [
      icon('shelter', markForTranslation('Backcountry shelters & bothies')),
      icon('rescue', markForTranslation('Mountain-rescue posts')),
      icon('lookout', markForTranslation('Fire lookouts & observation towers')),
      icon('phone', markForTranslation('Emergency phones / SOS posts')),
      icon('ranger', markForTranslation('Ranger stations')),
      note(markForTranslation('Loads live from OpenStreetMap; viewed areas are saved for offline reuse.')),
    ],
  },
  crossings: {
    label: markForTranslation('Fords & dams'),
    group: water,
    icon: 'openseamap',
    legend: [
      icon('ford', markForTranslation('Ford / river crossings')),
      icon('dam', markForTranslation('Dams & weirs — viewed areas saved for offline reuse')),
    ],
  },
};

const makeEntry = (key: StyleTweak): StyleTweakEntry => {
  const { core = false, special } = styleTweakKinds[key];
  const { label, group, icon: iconName, legend } = texts[key];
  return {
    key,
    get label() {
      return translateText(label);
    },
    group,
    icon: iconName,
    core,
    special,
    tag: special === 'overpass' ? 'online' : undefined,
    legend,
  };
};

/** In the order of the list and the legend. */
const styleTweakCatalog: ReadonlyMap<string, StyleTweakEntry> = new Map(
  styleTweakKeys.map((key) => [key, makeEntry(key)]),
);

type StyleTweakGroup = { group: string; entries: StyleTweakEntry[] };

export const styleTweakGroups = (): StyleTweakGroup[] =>
  groupOrder.map((group) => ({
    group,
    entries: [...styleTweakCatalog.values()].filter((entry) => entry.group === group && isStyleTweakOffered(entry.key)),
  }));
