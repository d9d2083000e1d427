/** The basemaps of the app: names, where their tiles or styles are, and their credits. */
import { markForTranslation, translateEscaped, translateText } from '../../core/i18n/translation';
import { services } from '../../core/services';
import { keyedBasemaps, keyedTileTemplate } from '../keyed/provider-table';
import { type ServiceName, serviceUrl } from './tile-urls';

/**
 * Has to remain a key of vectorBasemaps below. A key that no table holds would have no name, and
 * baseLayerName would show the key itself.
 */
export const defaultBaseKey = 'vector:vt-eclipse';

/**
 * The map renderer fills in both placeholders: the font names, and a block of 256 characters such
 * as 0-255. Without a host, the path belongs to the app's own origin.
 */
export const glyphsUrl = '/fonts/{fontstack}/{range}.pbf';
export const spriteUrl = '/sprites/ofm';

/**
 * What is needed to make a raster style and to credit it. The order of the placeholders belongs to
 * each service: the ArcGIS tile paths have {y} before {x}, while OpenStreetMap and others have {x}
 * first. A path copied from another entry with the wrong order would load tiles from the wrong
 * places.
 */
export type RasterBasemap = {
  /** In English. */
  name: string;
  /** Without a host, the path is the whole address. */
  host?: ServiceName;
  /**
   * With a host it begins with a slash. The two Google entries have none and use a scheme of their
   * own, which a handler must answer. The path of noaaEnc asks for a drawn image of 256 × 256 by
   * its bounding box instead of a numbered tile.
   */
  path: string;
  /** The highest zoom with tiles of its own. */
  maxNativeZoom: number;
  /**
   * Can hold markup: the credit of vtSatellite is a link, while the other entries are plain text.
   * Whoever shows it has to allow for both.
   */
  attribution: string;
};

/**
 * A function, so that the address and the language are read when the credit is wanted. The label
 * is escaped because it is set inside markup.
 */
const versaTilesCredit = (): string =>
  `© <a href="${services.versaTilesSources}">${translateEscaped('VersaTiles sources')}</a>`;

/** These need no key of the user, except the two of Google. */
export const rasterBasemaps: ReadonlyMap<string, RasterBasemap> = new Map(
  Object.entries<RasterBasemap>({
    usgsTopoBase: {
      name: markForTranslation('USGS Topo'),
      host: 'usgsBasemaps',
      path: '/arcgis/rest/services/USGSTopo/MapServer/tile/{z}/{y}/{x}',
      maxNativeZoom: 15,
      attribution:
        'USGS The National Map: National Boundaries Dataset, 3DEP Elevation Program, Geographic Names Information System, National Hydrography Dataset, National Land Cover Database, National Structures Dataset, and National Transportation Dataset; USGS Global Ecosystems; U.S. Census Bureau TIGER/Line data; USFS Road data; Natural Earth Data; U.S. Department of State HIU; NOAA National Centers for Environmental Information',
    },
    usgsImageryTopo: {
      name: markForTranslation('USGS Imagery + Topo'),
      host: 'usgsBasemaps',
      path: '/arcgis/rest/services/USGSImageryTopo/MapServer/tile/{z}/{y}/{x}',
      maxNativeZoom: 15,
      attribution: 'USGS The National Map: Orthoimagery and US Topo',
    },
    topo: {
      name: markForTranslation('OpenTopoMap'),
      host: 'openTopoMap',
      path: '/{z}/{x}/{y}.png',
      maxNativeZoom: 16,
      attribution: 'Map data © OpenStreetMap contributors, SRTM · Map style © OpenTopoMap (CC-BY-SA)',
    },
    natgeo: {
      name: markForTranslation('NatGeo World'),
      host: 'esri',
      path: '/ArcGIS/rest/services/NatGeo_World_Map/MapServer/tile/{z}/{y}/{x}',
      maxNativeZoom: 16,
      attribution:
        'Powered by Esri · National Geographic, Esri, Garmin, HERE, UNEP-WCMC, USGS, NASA, ESA, METI, NRCAN, GEBCO, NOAA, increment P Corp.',
    },
    esriTopo: {
      name: markForTranslation('Esri World Topo'),
      host: 'esri',
      path: '/ArcGIS/rest/services/World_Topo_Map/MapServer/tile/{z}/{y}/{x}',
      maxNativeZoom: 19,
      attribution:
        'Powered by Esri · Sources: Esri, HERE, Garmin, Intermap, increment P Corp., GEBCO, USGS, FAO, NPS, NRCAN, GeoBase, IGN, Kadaster NL, Ordnance Survey, Esri Japan, METI, Esri China (Hong Kong), © OpenStreetMap contributors, and the GIS User Community',
    },
    usaTopo: {
      name: markForTranslation('Esri USA Topo (Historical)'),
      host: 'esri',
      path: '/ArcGIS/rest/services/USA_Topo_Maps/MapServer/tile/{z}/{y}/{x}',
      maxNativeZoom: 15,
      attribution: 'Powered by Esri · © 2013 National Geographic Society, i-cubed',
    },
    satellite: {
      name: markForTranslation('Esri Satellite'),
      host: 'esri',
      path: '/ArcGIS/rest/services/World_Imagery/MapServer/tile/{z}/{y}/{x}',
      maxNativeZoom: 20,
      attribution: 'Powered by Esri · Source: Esri, Vantor, Earthstar Geographics, and the GIS User Community',
    },
    vtSatellite: {
      name: markForTranslation('VersaTiles Satellite'),
      host: 'versaTiles',
      path: '/tiles/satellite/{z}/{x}/{y}',
      maxNativeZoom: 17,
      // Evaluated at each read, so the credit follows a change of language. A plain property would
      // keep the text from the moment the module loaded, and so would a copy of the entry made
      // with spread. Object.entries above passes on the entry object itself, so the getter
      // survives in the map.
      get attribution() {
        return versaTilesCredit();
      },
    },
    googleSatellite: {
      name: markForTranslation('Google Satellite'),
      path: 'quarl-google://satellite/{z}/{x}/{y}',
      maxNativeZoom: 21,
      attribution: '© Google',
    },
    googleHybrid: {
      name: markForTranslation('Google Hybrid'),
      path: 'quarl-google://hybrid/{z}/{x}/{y}',
      maxNativeZoom: 21,
      attribution: '© Google',
    },
    usgsImagery: {
      name: markForTranslation('USGS Imagery'),
      host: 'usgsBasemaps',
      path: '/arcgis/rest/services/USGSImageryOnly/MapServer/tile/{z}/{y}/{x}',
      maxNativeZoom: 16,
      attribution: 'USDA, USGS The National Map: Orthoimagery',
    },
    fireflyImagery: {
      name: markForTranslation('Esri Firefly Imagery'),
      host: 'esriMapTiles',
      path: '/arcgis/rest/services/World_Imagery_Firefly/MapServer/tile/{z}/{y}/{x}',
      maxNativeZoom: 19,
      attribution: 'Powered by Esri · Source: Esri, Vantor, Earthstar Geographics, and the GIS User Community',
    },
    sentinel2: {
      name: markForTranslation('Sentinel-2 Cloudless'),
      host: 'eox',
      path: '/wmts/1.0.0/s2cloudless-2024_3857/default/GoogleMapsCompatible/{z}/{y}/{x}.jpg',
      maxNativeZoom: 13,
      attribution:
        'Sentinel-2 cloudless 2024 by EOX IT Services GmbH (CC BY 4.0) · contains modified Copernicus Sentinel data 2024',
    },
    faaSectional: {
      name: markForTranslation('FAA VFR Sectional'),
      host: 'esriHostedTiles',
      path: '/tiles/ssFJjBXIUyZDrSYZ/arcgis/rest/services/VFR_Sectional/MapServer/tile/{z}/{y}/{x}',
      maxNativeZoom: 12,
      attribution: 'Federal Aviation Administration, Aeronautical Information Services · public domain',
    },
    esriOcean: {
      name: markForTranslation('Esri Ocean Basemap'),
      host: 'esri',
      path: '/ArcGIS/rest/services/Ocean/World_Ocean_Base/MapServer/tile/{z}/{y}/{x}',
      maxNativeZoom: 16,
      attribution: 'Powered by Esri · Esri, Garmin, GEBCO, NOAA NGDC, and other contributors',
    },
    emodnetBathy: {
      name: markForTranslation('EMODnet Bathymetry'),
      host: 'emodnet',
      path: '/2020/baselayer/web_mercator/{z}/{x}/{y}.png',
      maxNativeZoom: 12,
      attribution: '© EMODnet Bathymetry Consortium',
    },
    noaaEnc: {
      name: markForTranslation('NOAA Nautical Charts (ENC)'),
      host: 'noaaCharts',
      path: '/arcgis/rest/services/MCS/NOAAChartDisplay/MapServer/exts/MaritimeChartService/MapServer/export?bbox={bbox-epsg-3857}&bboxSR=3857&imageSR=3857&size=256,256&dpi=96&format=png32&transparent=true&f=image',
      maxNativeZoom: 17,
      attribution: 'NOAA ENC © NOAA Office of Coast Survey',
    },
    osm: {
      name: markForTranslation('OpenStreetMap'),
      host: 'openStreetMap',
      path: '/{z}/{x}/{y}.png',
      maxNativeZoom: 18,
      attribution: '© OpenStreetMap contributors',
    },
    esriStreet: {
      name: markForTranslation('Esri World Street'),
      host: 'esri',
      path: '/ArcGIS/rest/services/World_Street_Map/MapServer/tile/{z}/{y}/{x}',
      maxNativeZoom: 19,
      attribution:
        'Powered by Esri · Sources: Esri, HERE, Garmin, USGS, Intermap, INCREMENT P, NRCan, Esri Japan, METI, Esri China (Hong Kong), Esri Korea, Esri (Thailand), NGCC, © OpenStreetMap contributors, and the GIS User Community',
    },
    humanitarian: {
      name: markForTranslation('OSM Humanitarian'),
      host: 'osmFrance',
      path: '/hot/{z}/{x}/{y}.png',
      maxNativeZoom: 18,
      attribution:
        '© OpenStreetMap contributors · Tiles style by Humanitarian OpenStreetMap Team, hosted by OpenStreetMap France',
    },
    cyclosm: {
      name: markForTranslation('CyclOSM'),
      host: 'cyclosm',
      path: '/cyclosm/{z}/{x}/{y}.png',
      maxNativeZoom: 17,
      attribution: '© OpenStreetMap contributors · CyclOSM, hosted by OpenStreetMap France',
    },
  }),
);

/**
 * Gives a template, with {z}, {x} and {y} still in it. For osm, serviceUrl joins the host and
 * "/{z}/{x}/{y}.png"; googleSatellite has no host, and its path is returned unchanged.
 */
export const rasterBasemapUrl = ({ host, path }: RasterBasemap): string => (host ? serviceUrl(host, path) : path);

/**
 * Unlike a raster basemap it needs no tile path or zoom limit, since the style document at the
 * address in style describes its own sources and layers.
 */
export type VectorBasemap = { type: 'url'; name: string; style: string; attribution: string };

/**
 * Shared by the five VersaTiles styles. The satellite tiles use versaTilesCredit instead, which
 * links to the list of sources.
 */
const versaTiles = '© VersaTiles · © OpenStreetMap contributors';
/**
 * Shared by the four OpenFreeMap styles. It names OpenMapTiles as well, which the credit above
 * doesn't.
 */
const openFreeMap = '© OpenFreeMap · © OpenMapTiles · © OpenStreetMap contributors';

/**
 * Saves repeating the constant type in each entry. The declared return type keeps it the literal
 * 'url', where an inferred one would widen to string. The name is passed in English, and
 * baseLayerName translates it when it is shown.
 */
const vectorBasemap = (name: string, style: string, attribution: string): VectorBasemap => ({
  type: 'url',
  name,
  style,
  attribution,
});

/**
 * The prefix "vector:" is part of each key and keeps it apart from the raster keys. Both tables
 * are merged into baseLayerNames, where a key used twice would keep only the later name. The
 * styles are paths on the app's own origin.
 */
export const vectorBasemaps: ReadonlyMap<string, VectorBasemap> = new Map(
  Object.entries({
    'vector:vt-colorful': vectorBasemap(
      markForTranslation('VersaTiles Colorful'),
      '/styles/versatiles-colorful.json',
      versaTiles,
    ),
    'vector:vt-neutrino': vectorBasemap(
      markForTranslation('VersaTiles Neutrino'),
      '/styles/versatiles-neutrino.json',
      versaTiles,
    ),
    'vector:vt-graybeard': vectorBasemap(
      markForTranslation('VersaTiles Graybeard'),
      '/styles/versatiles-graybeard.json',
      versaTiles,
    ),
    'vector:vt-eclipse': vectorBasemap(
      markForTranslation('VersaTiles Eclipse'),
      '/styles/versatiles-eclipse.json',
      versaTiles,
    ),
    'vector:vt-shadow': vectorBasemap(
      markForTranslation('VersaTiles Shadow'),
      '/styles/versatiles-shadow.json',
      versaTiles,
    ),
    'vector:ofm-bright': vectorBasemap(
      markForTranslation('OpenFreeMap Bright'),
      '/styles/ofm-bright.json',
      openFreeMap,
    ),
    'vector:ofm-positron': vectorBasemap(
      markForTranslation('OpenFreeMap Positron'),
      '/styles/ofm-positron.json',
      openFreeMap,
    ),
    'vector:ofm-dark': vectorBasemap(markForTranslation('OpenFreeMap Dark'), '/styles/ofm-dark.json', openFreeMap),
    'vector:ofm-fiord': vectorBasemap(markForTranslation('OpenFreeMap Fiord'), '/styles/ofm-fiord.json', openFreeMap),
  }),
);

/** The English names; those of the keyed basemaps are read while the page is still in English. */
export const baseLayerNames: ReadonlyMap<string, string> = new Map([
  ...[...rasterBasemaps, ...vectorBasemaps].map(([key, { name }]) => [key, name] as const),
  ...[...keyedBasemaps].filter(([key]) => !rasterBasemaps.has(key)).map(([key, { label }]) => [key, label] as const),
]);

/** The name in the language of the moment; an unknown key stands for itself. */
export const baseLayerName = (key: string): string => translateText(baseLayerNames.get(key) ?? key);

/** The order in which the picker offers raster basemaps for laying over another. */
const firstRasterKeys = [
  'osm',
  'topo',
  'satellite',
  'usgsTopoBase',
  'usgsImagery',
  'usgsImageryTopo',
  'natgeo',
  'esriTopo',
  'usaTopo',
  'humanitarian',
  'cyclosm',
  'esriOcean',
  'emodnetBathy',
  'noaaEnc',
  'fireflyImagery',
  'esriStreet',
  'sentinel2',
  'vtSatellite',
  'googleSatellite',
  'googleHybrid',
];

/** The tile addresses from which the styles of the raster basemaps are made. */
export function rasterBaseUrls(): ReadonlyMap<string, string[]> {
  // A keyed basemap that also has an entry in rasterBasemaps is left out here, or its key would
  // stand in the list below twice. baseLayerNames applies the same filter.
  const keyed = [...keyedBasemaps.keys()].filter((key) => !rasterBasemaps.has(key));
  // A Map keeps the order of insertion, so this list sets the order of the result: the fixed keys,
  // then the keyed basemaps, then the aeronautical chart. A basemap added to rasterBasemaps alone
  // gets no address here; its key must be put into firstRasterKeys too.
  return new Map(
    [...firstRasterKeys, ...keyed, 'faaSectional'].map((key) => {
      // The table is asked first, so its entry wins for a key that is also among the keyed
      // basemaps.
      const basemap = rasterBasemaps.get(key);
      // Whatever the table doesn't hold is taken for a keyed basemap. The keys are plain strings,
      // so the compiler won't notice a misspelt one in firstRasterKeys, and it would end up in
      // keyedTileTemplate.
      const url = basemap ? rasterBasemapUrl(basemap) : keyedTileTemplate(key);
      // {s} stands for a subdomain in many tile templates, but MapLibre doesn't fill it in, so the
      // first server, "a", is used: "{s}.tile" becomes "a.tile". An address without {s} passes
      // unchanged. The array has the form of a raster source's tiles, which may list several
      // addresses.
      return [key, [url.replace('{s}', 'a')]];
    }),
  );
}
