/**
 * The map providers that ask for the user's own key, and their basemaps. The map gets the tiles of these through two
 * address schemes of the app, `quarl-google:` and `quarl-keyed:`, so that no key stands in a style.
 */
import { markForTranslation, translateText } from '../../core/i18n/translation';

/**
 * An id also serves outside this table: it is part of the name a key is stored under, as in
 * `quarl-map-key-os`, and of the name of the key page's address, as in `osKeyPage`. Renaming one
 * would leave keys already saved under the old name unread.
 */
export type ProviderId =
  'google' | 'bing' | 'azure' | 'ion' | 'mapbox' | 'maptiler' | 'here' | 'tomtom' | 'stadia' | 'thunderforest' | 'os';

/**
 * The two names are put together as they stand, 'Mapbox' and 'access token' making 'Mapbox access
 * token' in the rows and dialog titles. They should therefore read well side by side.
 */
export type MapKeyProvider = {
  readonly id: ProviderId;
  readonly name: string;
  /** What the provider calls its keys. */
  readonly keyName: string;
};

export type GoogleMapType = 'satellite' | 'hybrid' | 'roadmap' | 'terrain';
/** An asset of Cesium ion, which passes on the map of another provider. */
export type IonAsset = { asset: number; options?: { mapType: string } };
/** A url is a path on the provider's tile host, with `{z}`, `{x}`, `{y}` and `{key}`. */
export type KeyedTileSource =
  { google: GoogleMapType } | { bing: string } | { azure: string } | { ion: IonAsset } | { url: string };

/**
 * One row of the table. What the map is given follows from the row's id and source; whose key is
 * needed follows from its provider.
 */
export type KeyedBasemap = {
  /**
   * The provider that takes the key, which needn't be the one that made the map: Bing Aerial
   * through Cesium ion belongs to 'ion'.
   */
  readonly provider: ProviderId;
  readonly label: string;
  readonly group: 'street' | 'imagery' | 'topo';
  /**
   * The kinds are told apart by which property is present, as keyedTileTemplate does with `in`, so
   * a source should carry just one of them.
   */
  readonly source: KeyedTileSource;
  /**
   * Set for each basemap, as styles of one provider differ: Stamen Toner goes to 20, Stamen
   * Terrain to 18 and Stamen Watercolor to 16.
   */
  readonly maxZoom: number;
  /**
   * Plain text that doesn't go through translation, unlike the label.
   */
  readonly attribution: string;
};

/**
 * The order here is the order of the rows in the panel, and the browser test of the key prompt
 * counts on Ordnance Survey being last. A new provider also needs its id in ProviderId, a note in
 * keyNotes, the address of its key page and at least one basemap.
 */
export const mapKeyProviders: readonly MapKeyProvider[] = [
  { id: 'google', name: 'Google Maps', keyName: 'API key' },
  { id: 'bing', name: 'Bing Maps', keyName: 'key' },
  { id: 'azure', name: 'Azure Maps', keyName: 'subscription key' },
  { id: 'ion', name: 'Cesium ion', keyName: 'access token' },
  { id: 'mapbox', name: 'Mapbox', keyName: 'access token' },
  { id: 'maptiler', name: 'MapTiler', keyName: 'API key' },
  { id: 'here', name: 'HERE', keyName: 'API key' },
  { id: 'tomtom', name: 'TomTom', keyName: 'API key' },
  { id: 'stadia', name: 'Stadia Maps', keyName: 'API key' },
  { id: 'thunderforest', name: 'Thunderforest', keyName: 'API key' },
  { id: 'os', name: 'Ordnance Survey', keyName: 'API key' },
];

/** Makes the rows of the basemaps that share a provider and a credit. */
const basemapsOf =
  (provider: ProviderId, attribution: string) =>
  (
    id: string,
    label: string,
    group: KeyedBasemap['group'],
    maxZoom: number,
    source: KeyedTileSource,
  ): [string, KeyedBasemap] => [
    id,
    {
      provider,
      // A getter, because the table is built once when the module loads, while the label should be
      // in the language in use when it is read. Copying a row with spread syntax would read the
      // getter and fix the text from then on.
      get label() {
        return translateText(label);
      },
      group,
      source,
      maxZoom,
      attribution,
    },
  ];

/**
 * Shared by the credits of all maps here that name OpenStreetMap, so that they keep the same
 * wording.
 */
const openStreetMap = '© OpenStreetMap contributors';
const stadiaCredit = `© Stadia Maps · © OpenMapTiles · ${openStreetMap}`;

/**
 * Each of these helpers binds a provider to one credit. A provider whose maps draw on different
 * sources has several helpers, so choose by the credit a map needs and not only by its provider.
 */
const google = basemapsOf('google', '© Google');
const bing = basemapsOf('bing', '© Microsoft Corporation · Bing Maps');
const azure = basemapsOf('azure', '© Microsoft Corporation · Azure Maps');
const azureRoad = basemapsOf('azure', '© Microsoft Corporation · Azure Maps · © TomTom');
/**
 * The key asked for is the Cesium ion token, though the credit names the maker of the map. The
 * same holds for the Google maps below.
 */
const ionBing = basemapsOf('ion', '© Microsoft Corporation · Bing Maps via Cesium ion');
const ionGoogle = basemapsOf('ion', '© Google via Cesium ion');
/**
 * Pure imagery holds no OpenStreetMap data. The hybrid draws streets over it and so names both.
 */
const mapboxImagery = basemapsOf('mapbox', '© Mapbox · © Maxar');
const mapboxHybrid = basemapsOf('mapbox', `© Mapbox · ${openStreetMap} · © Maxar`);
const mapbox = basemapsOf('mapbox', `© Mapbox · ${openStreetMap}`);
const maptiler = basemapsOf('maptiler', `© MapTiler · ${openStreetMap}`);
const here = basemapsOf('here', '© HERE');
const tomtom = basemapsOf('tomtom', '© TomTom');
const stadiaImagery = basemapsOf(
  'stadia',
  `© CNES, Distribution Airbus DS, © Airbus DS, © PlanetObserver (contains Copernicus data) · ${stadiaCredit}`,
);
const stadia = basemapsOf('stadia', stadiaCredit);
/**
 * The Stamen styles come from Stadia Maps and use its key; only the credit differs.
 */
const stamen = basemapsOf('stadia', `© Stadia Maps · © Stamen Design · © OpenMapTiles · ${openStreetMap}`);
const thunderforest = basemapsOf('thunderforest', `Maps © Thunderforest · Data ${openStreetMap}`);
const ordnanceSurvey = basemapsOf('os', 'Contains OS data © Crown copyright and database rights');

/**
 * Only `${style}` is filled in here. `{z}`, `{x}`, `{y}` and `{key}` lack the dollar sign and stay
 * in the path as placeholders. With 'dark-v11', tile 3/3/5 later becomes
 * `/styles/v1/mapbox/dark-v11/tiles/256/3/3/5@2x?access_token=…`. The path has no host; that is
 * added when the tile's address is made.
 */
const mapboxStyle = (style: string) => ({
  url: `/styles/v1/mapbox/${style}/tiles/256/{z}/{x}/{y}@2x?access_token={key}`,
});
const maptilerMap = (style: string) => ({ url: `/maps/${style}/256/{z}/{x}/{y}@2x.png?key={key}` });
/**
 * The image format is a part of the path here and not an ending: 'jpeg' for imagery, 'png8' for
 * drawn maps. Mind the spelling of the key's parameter, which differs between providers: `apiKey`
 * here, `api_key`, `apikey`, `key` or `access_token` elsewhere.
 */
const hereStyle = (style: string, format: string) => ({
  url: `/v3/base/mc/{z}/{x}/{y}/${format}?style=${style}&size=512&apiKey={key}`,
});
const stadiaStyle = (style: string, format: string) => ({
  url: `/tiles/${style}/{z}/{x}/{y}@2x.${format}?api_key={key}`,
});
const thunderforestStyle = (style: string) => ({ url: `/${style}/{z}/{x}/{y}@2x.png?apikey={key}` });
/**
 * 3857 is the code of Web Mercator, the projection whose tiles z, x and y count here. 'Road' gives
 * `/maps/raster/v1/zxy/Road_3857/{z}/{x}/{y}.png`.
 */
const ordnanceSurveyStyle = (style: string) => ({
  url: `/maps/raster/v1/zxy/${style}_3857/{z}/{x}/{y}.png?key={key}`,
});

/**
 * The key of each entry goes into the tile address and is read back by parseKeyedTileUrl, so it
 * may hold only letters, digits and underscores: 'a-b' would not be recognised. A repeated id
 * silently replaces the earlier row. The order of the entries is the order in which the key prompt
 * names a provider's maps. Being a Map, it finds nothing for names such as 'constructor', which a
 * plain object would inherit.
 */
export const keyedBasemaps: ReadonlyMap<string, KeyedBasemap> = new Map([
  google('googleRoadmap', markForTranslation('Google Roadmap'), 'street', 22, { google: 'roadmap' }),
  google('googleSatellite', markForTranslation('Google Satellite'), 'imagery', 21, { google: 'satellite' }),
  google('googleHybrid', markForTranslation('Google Hybrid'), 'imagery', 21, { google: 'hybrid' }),
  google('googleTerrain', markForTranslation('Google Terrain'), 'topo', 15, { google: 'terrain' }),
  bing('bingAerial', markForTranslation('Bing Aerial'), 'imagery', 20, { bing: 'Aerial' }),
  bing('bingHybrid', markForTranslation('Bing Aerial with Labels'), 'imagery', 20, {
    bing: 'AerialWithLabelsOnDemand',
  }),
  bing('bingRoad', markForTranslation('Bing Road'), 'street', 20, { bing: 'RoadOnDemand' }),
  bing('bingCanvasLight', markForTranslation('Bing Light'), 'street', 20, { bing: 'CanvasLight' }),
  bing('bingCanvasDark', markForTranslation('Bing Dark'), 'street', 20, { bing: 'CanvasDark' }),
  bing('bingCanvasGray', markForTranslation('Bing Gray'), 'street', 20, { bing: 'CanvasGray' }),
  azure('azureImagery', markForTranslation('Azure Maps Satellite'), 'imagery', 19, { azure: 'microsoft.imagery' }),
  azureRoad('azureRoad', markForTranslation('Azure Maps Road'), 'street', 22, { azure: 'microsoft.base.road' }),
  azureRoad('azureDarkGrey', markForTranslation('Azure Maps Dark Grey'), 'street', 22, {
    azure: 'microsoft.base.darkgrey',
  }),
  ionBing('ionBingAerial', markForTranslation('Bing Aerial (Cesium ion)'), 'imagery', 20, { ion: { asset: 2 } }),
  ionBing('ionBingHybrid', markForTranslation('Bing Aerial with Labels (Cesium ion)'), 'imagery', 20, {
    ion: { asset: 3 },
  }),
  ionBing('ionBingRoad', markForTranslation('Bing Road (Cesium ion)'), 'street', 20, { ion: { asset: 4 } }),
  ionGoogle('ionGoogleSatellite', markForTranslation('Google Satellite (Cesium ion)'), 'imagery', 21, {
    ion: { asset: 3830184, options: { mapType: 'satellite' } },
  }),
  ionGoogle('ionGoogleHybrid', markForTranslation('Google Satellite with Labels (Cesium ion)'), 'imagery', 21, {
    ion: { asset: 3830183 },
  }),
  ionGoogle('ionGoogleRoadmap', markForTranslation('Google Roadmap (Cesium ion)'), 'street', 22, {
    ion: { asset: 3830184, options: { mapType: 'roadmap' } },
  }),
  mapboxImagery('mapboxSatellite', markForTranslation('Mapbox Satellite'), 'imagery', 20, {
    url: '/v4/mapbox.satellite/{z}/{x}/{y}@2x.jpg90?access_token={key}',
  }),
  mapboxHybrid(
    'mapboxSatelliteStreets',
    markForTranslation('Mapbox Satellite Streets'),
    'imagery',
    20,
    mapboxStyle('satellite-streets-v12'),
  ),
  mapbox('mapboxStreets', markForTranslation('Mapbox Streets'), 'street', 22, mapboxStyle('streets-v12')),
  mapbox('mapboxOutdoors', markForTranslation('Mapbox Outdoors'), 'topo', 22, mapboxStyle('outdoors-v12')),
  mapbox('mapboxLight', markForTranslation('Mapbox Light'), 'street', 22, mapboxStyle('light-v11')),
  mapbox('mapboxDark', markForTranslation('Mapbox Dark'), 'street', 22, mapboxStyle('dark-v11')),
  maptiler('maptilerSatellite', markForTranslation('MapTiler Satellite'), 'imagery', 20, {
    url: '/tiles/satellite-v2/{z}/{x}/{y}.jpg?key={key}',
  }),
  maptiler('maptilerHybrid', markForTranslation('MapTiler Hybrid'), 'imagery', 20, {
    url: '/maps/hybrid/256/{z}/{x}/{y}@2x.jpg?key={key}',
  }),
  maptiler('maptilerStreets', markForTranslation('MapTiler Streets'), 'street', 22, maptilerMap('streets-v2')),
  maptiler('maptilerOutdoor', markForTranslation('MapTiler Outdoor'), 'topo', 22, maptilerMap('outdoor-v2')),
  maptiler('maptilerTopo', markForTranslation('MapTiler Topo'), 'topo', 22, maptilerMap('topo-v2')),
  maptiler('maptilerWinter', markForTranslation('MapTiler Winter'), 'topo', 22, maptilerMap('winter-v2')),
  here('hereSatellite', markForTranslation('HERE Satellite'), 'imagery', 20, hereStyle('satellite.day', 'jpeg')),
  here('hereHybrid', markForTranslation('HERE Hybrid'), 'imagery', 20, hereStyle('explore.satellite.day', 'jpeg')),
  here('hereExplore', markForTranslation('HERE Explore'), 'street', 20, hereStyle('explore.day', 'png8')),
  here('hereExploreNight', markForTranslation('HERE Explore Night'), 'street', 20, hereStyle('explore.night', 'png8')),
  here('hereTopo', markForTranslation('HERE Topographic'), 'topo', 20, hereStyle('topo.day', 'png8')),
  tomtom('tomtomSatellite', markForTranslation('TomTom Satellite'), 'imagery', 19, {
    url: '/map/1/tile/sat/main/{z}/{x}/{y}.jpg?key={key}',
  }),
  tomtom('tomtomBasic', markForTranslation('TomTom Basic'), 'street', 22, {
    url: '/map/1/tile/basic/main/{z}/{x}/{y}.png?tileSize=512&key={key}',
  }),
  tomtom('tomtomNight', markForTranslation('TomTom Night'), 'street', 22, {
    url: '/map/1/tile/basic/night/{z}/{x}/{y}.png?tileSize=512&key={key}',
  }),
  stadiaImagery(
    'stadiaSatellite',
    markForTranslation('Stadia Alidade Satellite'),
    'imagery',
    20,
    stadiaStyle('alidade_satellite', 'jpg'),
  ),
  stadia(
    'stadiaSmooth',
    markForTranslation('Stadia Alidade Smooth'),
    'street',
    20,
    stadiaStyle('alidade_smooth', 'png'),
  ),
  stadia(
    'stadiaSmoothDark',
    markForTranslation('Stadia Alidade Smooth Dark'),
    'street',
    20,
    stadiaStyle('alidade_smooth_dark', 'png'),
  ),
  stadia('stadiaOutdoors', markForTranslation('Stadia Outdoors'), 'topo', 20, stadiaStyle('outdoors', 'png')),
  stamen('stamenTerrain', markForTranslation('Stamen Terrain'), 'topo', 18, stadiaStyle('stamen_terrain', 'png')),
  stamen('stamenToner', markForTranslation('Stamen Toner'), 'street', 20, stadiaStyle('stamen_toner', 'png')),
  stamen('stamenWatercolor', markForTranslation('Stamen Watercolor'), 'street', 16, {
    url: '/tiles/stamen_watercolor/{z}/{x}/{y}.jpg?api_key={key}',
  }),
  thunderforest('tfOutdoors', markForTranslation('Thunderforest Outdoors'), 'topo', 22, thunderforestStyle('outdoors')),
  thunderforest(
    'tfLandscape',
    markForTranslation('Thunderforest Landscape'),
    'topo',
    22,
    thunderforestStyle('landscape'),
  ),
  thunderforest('tfCycle', markForTranslation('OpenCycleMap'), 'street', 22, thunderforestStyle('cycle')),
  thunderforest(
    'tfTransport',
    markForTranslation('Thunderforest Transport'),
    'street',
    22,
    thunderforestStyle('transport'),
  ),
  thunderforest('tfAtlas', markForTranslation('Thunderforest Atlas'), 'street', 22, thunderforestStyle('atlas')),
  ordnanceSurvey(
    'osOutdoor',
    markForTranslation('OS Outdoor (Great Britain)'),
    'topo',
    16,
    ordnanceSurveyStyle('Outdoor'),
  ),
  ordnanceSurvey('osRoad', markForTranslation('OS Road (Great Britain)'), 'street', 16, ordnanceSurveyStyle('Road')),
  ordnanceSurvey('osLight', markForTranslation('OS Light (Great Britain)'), 'street', 16, ordnanceSurveyStyle('Light')),
]);

/**
 * Takes any string, as callers may pass an id from the page or a basemap that isn't in the table.
 * They have to deal with null, for instance by a general name in its place.
 */
export const getKeyProvider = (id: string): MapKeyProvider | null =>
  mapKeyProviders.find((provider) => provider.id === id) ?? null;

/** The provider whose key a basemap needs; empty for all basemaps that need none. */
export const getKeyedBaseProvider = (basemap: string): ProviderId | '' => keyedBasemaps.get(basemap)?.provider ?? '';

/** The tile address that the map is given; empty for a basemap that needs no key. */
export function keyedTileTemplate(basemap: string): string {
  const source = keyedBasemaps.get(basemap)?.source;
  // Covers both the basemaps that need no key, such as 'osm', and ids that don't exist.
  if (!source) return '';
  return 'google' in source ? `quarl-google://${source.google}/{z}/{x}/{y}` : `quarl-keyed://${basemap}/{z}/{x}/{y}`;
}
