/**
 * The overlays that can be laid over any basemap, in the order in which they are drawn when the user chose none: names,
 * icons, where their data is, and their credits.
 */
import { markForTranslation } from '../core/i18n/translation';
import type { GeoJsonOverlayOptions, TileLayerOptions } from '../map/basemaps/layer-objects';
import {
  buildArcgisDynamicLayers,
  esriFillSymbol,
  esriLineSymbol,
  esriMarkerSymbol,
  esriTextSymbol,
  type ServiceName,
} from '../map/basemaps/tile-urls';
import { pageAction } from '../ui/page-actions';

/** A server draws the images: as tiles, or on request as an ArcGIS map service or a WMS. */
export type ImageOverlay = {
  /**
   * Decides which branch of makeImageLayer builds the layer. 'arcgis' hands over `layers` and
   * `drawing`, 'wms' hands over `layers` alone, and 'tiles' uses neither. An ArcGIS service can
   * also be entered as 'tiles' when its path is a complete request: usgs3depTint calls exportImage
   * with {bbox-epsg-3857} in the place of tile numbers.
   */
  kind: 'tiles' | 'arcgis' | 'wms';
  /**
   * A name for the server, not its address; serviceUrl puts it together with `path`. The address
   * can turn out empty: cdlCropland has the host 'account', and without an account service its
   * layer has no address to ask.
   */
  host: ServiceName;
  /**
   * For 'tiles' this is a template, and the order of its placeholders belongs to the server: the
   * cached ArcGIS services here want {z}/{y}/{x}, OpenSeaMap wants {z}/{x}/{y}. Swapped, the tiles
   * of other places would be asked for. For 'arcgis' it ends at /MapServer, without an operation
   * or a query.
   */
  path: string;
  /** The visible sublayers of an ArcGIS service, the layers of a WMS. */
  layers?: string;
  /** What an ArcGIS service draws in place of its own style. */
  drawing?: object;
  /**
   * Left out where the overlay sets no lower limit of its own. FEMA's flood zones have the highest
   * one here, 14, and USGS trails the lowest, 6.
   */
  minZoom?: number;
  /** The highest zoom with images of its own. */
  maxNativeZoom: number;
  /**
   * From 0, invisible, to 1, opaque. Overlays that fill areas tend to have low values so that the
   * basemap shows through, such as 0.35 for public lands, while the seamarks of OpenSeaMap are
   * drawn at 1.
   */
  opacity: number;
  /**
   * Required here, so that an image overlay without a credit doesn't compile. For feeds it is
   * optional.
   */
  attribution: string;
  /**
   * Spread last in makeImageLayer, so a value here replaces the field of the same name, and even
   * maxZoom, which is 21 otherwise. Flags that concern few overlays are set here as well:
   * `_demHillshade` makes the layer choose its elevation source when it is added, and `_renewal`
   * gives the radar its interval.
   */
  options?: Partial<TileLayerOptions>;
};

/** Its features are loaded when it is put on the map. Where they follow the view, its box goes into the path. */
export type FeedOverlay = {
  /**
   * Tells initOverlayLayers to make a GeoJSON layer. There, whatever is neither 'computed' nor
   * 'feed' is taken for an image overlay, so a new kind needs a branch of its own.
   */
  kind: 'feed';
  /**
   * Becomes the layer's `_onAddHook` and so runs each time the overlay is put on the map, also
   * when it was there before. Whether older data is used again is for the loader to decide. The
   * result may be anything, a promise included.
   */
  load(): unknown;
  host: ServiceName;
  /**
   * May hold the query as well as the address: the filter, the fields wanted and the largest
   * number of records stand here, already percent-encoded. For example `hours_old%20%3C%3D%2048`
   * is "hours_old <= 48". In fireHotspots {box} marks the place of the view's box and has to stay
   * unencoded and unchanged.
   */
  path: string;
  /**
   * Given to the GeoJSON layer as a whole, beside the style that the feed chooses for its
   * features.
   */
  opacity: number;
  /**
   * The entries for wildfires and avalanches have none; makeFeedLayer then passes undefined on.
   */
  attribution?: string;
  /**
   * Spread after `opacity` and `attribution` in makeFeedLayer and so stronger than both.
   * Reservations use it to name the property with the label, 'name', and the color of that label.
   */
  options?: Partial<GeoJsonOverlayOptions>;
};

/** Made by a feature of the app, which has the switch: terrain shadings, the grid and the wind. */
type ComputedOverlay = {
  /**
   * initOverlayLayers passes over these, so overlayLayers.get gives undefined for them, and code
   * that goes through the layers has to reckon with that. Their names are still found, because
   * overlayName looks in this table first.
   */
  kind: 'computed';
  /**
   * The type of what pageAction returns for an action with one boolean. The parameter is named for
   * the state wanted, so a caller says on or off and doesn't just ask for a change.
   */
  toggle: ReturnType<typeof pageAction<[isOn: boolean]>>;
  /** Shows a moment or an idea of the user, and isn't switched on again at the next start. */
  startsOff?: true;
};

/** In the order of the Layers panel. */
export const overlayGroupTitles = {
  terrain: markForTranslation('Terrain'),
  reference: markForTranslation('Topographic / Reference'),
  discovery: markForTranslation('Route Discovery'),
  marine: markForTranslation('Water & marine'),
  weather: markForTranslation('Weather & hazards'),
  recreation: markForTranslation('Trails & recreation (US)'),
  transport: markForTranslation('Access & transport (US)'),
  landStatus: markForTranslation('Land status (US)'),
  hazards: markForTranslation('Water & hazards (US)'),
  groundCover: markForTranslation('Ground cover (US)'),
  fieldData: markForTranslation('Field data (US)'),
};

/**
 * The fields that all overlays share, joined with one of three shapes. A check of `kind` is enough
 * for TypeScript to know the rest: after 'feed' there is a `load`, after 'computed' a `toggle`. An
 * entry that lacks a required field of its kind doesn't compile.
 */
export type Overlay = {
  /** In English, for `translateText`. */
  label: string;
  /**
   * A plain string, so a misspelled name isn't caught by the compiler. Several overlays share an
   * icon, 'publiclands' for one, so it can't serve to tell them apart.
   */
  icon: string;
  /**
   * Has to be a key of the titles above, or the entry doesn't compile. With `place`, the order in
   * the panel can differ from the drawing order. In marine the table has usgsHydroCached,
   * openseamap, usgsWatersheds, maritimeLimits; since openseamap is 'first' and usgsWatersheds
   * 'last', the group reads openseamap, usgsHydroCached, maritimeLimits, usgsWatersheds.
   */
  group: keyof typeof overlayGroupTitles;
  /** In its group, where that isn't the place that it has here. */
  place?: 'first' | 'last';
  /** Shows what happens at the moment: without a network it leaves the map. */
  isLive?: true;
} & (ImageOverlay | FeedOverlay | ComputedOverlay);

/** The service has new images as often. In ms. */
export const radarRenewal = 300_000;

/**
 * Kept apart from its entry because it takes an argument. The other feeds put their action into
 * `load` directly. Actions are referred to by name, so this table doesn't import the features that
 * carry them out, and a renamed action has to be renamed here too.
 */
const loadFireHotspots = pageAction<[force: boolean]>('loadFireHotspots');

/**
 * Gives several sublayers the same look: the ids [5, 11] with a line symbol become [5, symbol,
 * undefined, undefined] and [11, symbol, undefined, undefined]. The label arguments belong
 * together, a text symbol and the field with the text; gnisNames is the one entry that passes
 * them. The ids are those of the service in the entry's `path`, so they have to be looked up again
 * when that path changes.
 */
const drawSublayers = (ids: number[], symbol: object, labelSymbol?: object, labelField?: string) =>
  buildArcgisDynamicLayers(ids.map((id) => [id, symbol, labelSymbol, labelField]));

/**
 * The order of the entries matters: Object.entries and Map both keep it, and it is the drawing
 * order until the user chooses another. That holds for keys like these; a key that is a whole
 * number, such as '3', would move to the front. The keys are shared with other code: they name the
 * layers in overlayLayers, the feeds and their warnings, and the WMS tiles, so a new name has to
 * be carried there. ReadonlyMap keeps other modules from adding entries, as far as the compiler
 * checks.
 */
export const overlayTable: ReadonlyMap<string, Overlay> = new Map(
  Object.entries<Overlay>({
    utmGrid: {
      label: markForTranslation('UTM / MGRS grid'),
      icon: 'globe',
      group: 'reference',
      kind: 'computed',
      toggle: pageAction('toggleUtmGrid'),
    },
    windPlot: {
      label: markForTranslation('Wind barbs (Open-Meteo)'),
      icon: 'wind',
      group: 'weather',
      place: 'first',
      isLive: true,
      kind: 'computed',
      toggle: pageAction('toggleWindPlot'),
    },
    hillshade: {
      label: markForTranslation('Hillshade (worldwide)'),
      icon: 'hillshade',
      group: 'terrain',
      kind: 'tiles',
      options: { _demHillshade: true },
      host: 'esri',
      path: '/arcgis/rest/services/Elevation/World_Hillshade/MapServer/tile/{z}/{y}/{x}',
      maxNativeZoom: 20,
      opacity: 0.6,
      attribution: '© Esri',
    },
    usgsShadedRelief: {
      label: markForTranslation('Shaded relief (USGS, US only)'),
      icon: 'hillshade',
      group: 'terrain',
      kind: 'tiles',
      host: 'usgsBasemaps',
      path: '/arcgis/rest/services/USGSShadedReliefOnly/MapServer/tile/{z}/{y}/{x}',
      maxNativeZoom: 16,
      opacity: 0.55,
      attribution: '© USGS The National Map',
    },
    usgsHydroCached: {
      label: markForTranslation('Hydrography (USGS NHD)'),
      icon: 'water',
      group: 'marine',
      kind: 'tiles',
      host: 'usgsBasemaps',
      path: '/arcgis/rest/services/USGSHydroCached/MapServer/tile/{z}/{y}/{x}',
      maxNativeZoom: 16,
      opacity: 0.85,
      attribution: '© USGS NHD · The National Map',
    },
    usgs3depTint: {
      label: markForTranslation('Elevation tint (USGS 3DEP)'),
      icon: 'terrain',
      group: 'terrain',
      kind: 'tiles',
      host: 'usgsElevation',
      path: '/arcgis/rest/services/3DEPElevation/ImageServer/exportImage?bbox={bbox-epsg-3857}&bboxSR=3857&imageSR=3857&size=256,256&format=png32&transparent=true&f=image&renderingRule=%7B%22rasterFunction%22%3A%22Hillshade%20Elevation%20Tinted%22%7D',
      maxNativeZoom: 16,
      opacity: 0.75,
      attribution: '© USGS 3DEP · The National Map',
    },
    usgsQuadIndex: {
      label: markForTranslation('Quad index, 7.5′ (USGS)'),
      icon: 'globe',
      group: 'reference',
      kind: 'tiles',
      host: 'usgsCartography',
      path: '/arcgis/rest/services/map_indices/MapServer/export?bbox={bbox-epsg-3857}&bboxSR=3857&imageSR=3857&size=256,256&dpi=96&format=png32&transparent=true&layers=show%3A4%2C10&f=image',
      maxNativeZoom: 16,
      opacity: 0.8,
      attribution: '© USGS The National Map',
    },
    openseamap: {
      label: markForTranslation('OpenSeaMap'),
      icon: 'openseamap',
      group: 'marine',
      place: 'first',
      kind: 'tiles',
      host: 'openSeaMap',
      path: '/seamark/{z}/{x}/{y}.png',
      maxNativeZoom: 18,
      opacity: 1,
      attribution: '© OpenSeaMap',
    },
    publiclands: {
      label: markForTranslation('Public Lands (BLM)'),
      icon: 'publiclands',
      group: 'discovery',
      kind: 'tiles',
      host: 'blm',
      path: '/arcgis/rest/services/lands/BLM_Natl_SMA_Cached_with_PriUnk/MapServer/tile/{z}/{y}/{x}',
      maxNativeZoom: 16,
      opacity: 0.35,
      attribution: '© BLM',
    },
    snowPistes: {
      label: markForTranslation('Ski pistes'),
      icon: 'snow',
      group: 'discovery',
      kind: 'tiles',
      host: 'openSnowMap',
      path: '/pistes/{z}/{x}/{y}.png',
      maxNativeZoom: 18,
      opacity: 0.85,
      attribution: '© OpenSnowMap · OpenStreetMap',
    },
    esriRef: {
      label: markForTranslation('Reference labels'),
      icon: 'esriGray',
      group: 'reference',
      kind: 'tiles',
      host: 'esri',
      path: '/ArcGIS/rest/services/Reference/World_Reference_Overlay/MapServer/tile/{z}/{y}/{x}',
      maxNativeZoom: 16,
      opacity: 0.85,
      attribution: '© Esri',
    },
    nexradRadar: {
      label: markForTranslation('Weather radar (NEXRAD)'),
      icon: 'wind',
      group: 'weather',
      place: 'first',
      isLive: true,
      kind: 'tiles',
      options: { _renewal: radarRenewal },
      host: 'iowaMesonet',
      path: '/cache/tile.py/1.0.0/nexrad-n0q-900913/{z}/{x}/{y}.png',
      maxNativeZoom: 17,
      opacity: 0.65,
      attribution: 'NEXRAD © Iowa Environmental Mesonet',
    },
    blmPlss: {
      label: markForTranslation('PLSS survey grid (BLM)'),
      icon: 'globe',
      group: 'fieldData',
      kind: 'arcgis',
      host: 'blm',
      path: '/arcgis/rest/services/Cadastral/BLM_Natl_PLSS_CadNSDI/MapServer',
      layers: 'show:1,2,3',
      maxNativeZoom: 17,
      opacity: 0.55,
      attribution: 'PLSS © BLM',
    },
    usfsMvum: {
      label: markForTranslation('USFS Motor Vehicle Use'),
      icon: 'track',
      group: 'recreation',
      kind: 'arcgis',
      host: 'forestService',
      path: '/arcx/rest/services/EDW/EDW_MVUM_01/MapServer',
      maxNativeZoom: 16,
      opacity: 0.9,
      attribution: 'MVUM © USDA Forest Service',
    },
    usfsTrails: {
      label: markForTranslation('Trails on national forests (USFS)'),
      icon: 'trails',
      group: 'recreation',
      place: 'first',
      kind: 'arcgis',
      host: 'forestService',
      path: '/arcx/rest/services/EDW/EDW_TrailNFSPublish_01/MapServer',
      drawing: drawSublayers([0], esriLineSymbol('#fb923c', 2, 'esriSLSDash')),
      minZoom: 11,
      maxNativeZoom: 16,
      opacity: 0.9,
      attribution: 'Trails © USDA Forest Service',
    },
    usfsRoads: {
      label: markForTranslation('USFS roads'),
      icon: 'track',
      group: 'transport',
      kind: 'arcgis',
      host: 'forestService',
      path: '/arcx/rest/services/EDW/EDW_RoadBasic_01/MapServer',
      drawing: drawSublayers([0], esriLineSymbol('#fbbf24', 1.4)),
      minZoom: 9,
      maxNativeZoom: 16,
      opacity: 0.85,
      attribution: 'Roads © USDA Forest Service',
    },
    usfsRecSites: {
      label: markForTranslation('USFS recreation sites'),
      icon: 'camp',
      group: 'recreation',
      kind: 'arcgis',
      host: 'forestService',
      path: '/arcx/rest/services/EDW/EDW_RecreationOpportunities_01/MapServer',
      drawing: drawSublayers([0], esriMarkerSymbol('#14b8a6', 7)),
      minZoom: 9,
      maxNativeZoom: 16,
      opacity: 0.9,
      attribution: 'Recreation sites © USDA Forest Service',
    },
    tnmTrails: {
      label: markForTranslation('Trails nationwide (USGS)'),
      icon: 'trails',
      group: 'recreation',
      place: 'first',
      kind: 'arcgis',
      host: 'usgsCartography',
      path: '/arcgis/rest/services/transportation/MapServer',
      drawing: drawSublayers([5, 11, 24, 37], esriLineSymbol('#b45309', 1.4, 'esriSLSDash')),
      minZoom: 6,
      maxNativeZoom: 16,
      opacity: 0.9,
      attribution: 'Trails © USGS The National Map',
    },
    tnmRoads: {
      label: markForTranslation('Roads incl. 4WD (USGS)'),
      icon: 'track',
      group: 'transport',
      kind: 'arcgis',
      host: 'usgsCartography',
      path: '/arcgis/rest/services/transportation/MapServer',
      drawing: drawSublayers([29, 30, 31, 32, 33, 35, 36], esriLineSymbol('#f97316', 1.6)),
      maxNativeZoom: 16,
      opacity: 0.95,
      attribution: 'Roads © USGS The National Map',
    },
    tnmWilderness: {
      label: markForTranslation('Wilderness areas'),
      icon: 'publiclands',
      group: 'landStatus',
      kind: 'arcgis',
      host: 'usgsCartography',
      path: '/arcgis/rest/services/govunits/MapServer',
      drawing: drawSublayers([32], esriFillSymbol('#65a30d', '#3f6212', 1.3, 28)),
      maxNativeZoom: 16,
      opacity: 0.9,
      attribution: 'Boundaries © USGS The National Map',
    },
    femaFlood: {
      label: markForTranslation('Flood zones (FEMA)'),
      icon: 'water',
      group: 'hazards',
      kind: 'arcgis',
      host: 'fema',
      path: '/arcgis/rest/services/public/NFHL/MapServer',
      drawing: drawSublayers([28], esriFillSymbol('#0ea5e9', '#0369a1', 1, 45)),
      minZoom: 14,
      maxNativeZoom: 16,
      opacity: 0.55,
      attribution: 'Flood hazard © FEMA NFHL',
    },
    gnisNames: {
      label: markForTranslation('Place names (USGS GNIS)'),
      icon: 'label',
      group: 'fieldData',
      place: 'first',
      kind: 'arcgis',
      host: 'usgsCartography',
      path: '/arcgis/rest/services/geonames/MapServer',
      drawing: drawSublayers([1, 2, 3, 5, 7], esriMarkerSymbol('#f59e0b', 4), esriTextSymbol('#1c1917', 9), 'gaz_name'),
      minZoom: 10,
      maxNativeZoom: 16,
      opacity: 0.9,
      attribution: 'Names © USGS GNIS',
    },
    earthquakes: {
      label: markForTranslation('Earthquakes, last 24h (USGS)'),
      icon: 'alert',
      group: 'hazards',
      load: pageAction('loadEarthquakes'),
      kind: 'feed',
      host: 'earthquakes',
      path: '/earthquakes/feed/v1.0/summary/all_day.geojson',
      opacity: 0.85,
      attribution: 'Earthquakes © USGS (public domain)',
    },
    nlcdLandCover: {
      label: markForTranslation('Land cover (NLCD)'),
      icon: 'publiclands',
      group: 'groundCover',
      kind: 'wms',
      host: 'mrlc',
      path: '/geoserver/mrlc_display/wms',
      layers: 'NLCD_2021_Land_Cover_L48',
      maxNativeZoom: 16,
      opacity: 0.45,
      attribution: 'Land cover © USGS MRLC (NLCD 2021)',
    },
    cdlCropland: {
      label: markForTranslation('Cropland (USDA CDL)'),
      icon: 'publiclands',
      group: 'groundCover',
      kind: 'tiles',
      host: 'account',
      path: '/v1/tiles/cdl/{z}/{x}/{y}.png',
      maxNativeZoom: 16,
      opacity: 0.45,
      attribution: 'Cropland © USDA NASS CDL',
    },
    nwiWetlands: {
      label: markForTranslation('Wetlands (NWI)'),
      icon: 'openseamap',
      group: 'fieldData',
      kind: 'arcgis',
      host: 'fishAndWildlife',
      path: '/wetlandsmapservice/rest/services/Wetlands/MapServer',
      layers: 'show:0',
      maxNativeZoom: 16,
      opacity: 0.6,
      attribution: 'Wetlands © USFWS NWI',
    },
    usgsWatersheds: {
      label: markForTranslation('Watersheds (USGS WBD)'),
      icon: 'usgsHydro',
      group: 'marine',
      place: 'last',
      kind: 'arcgis',
      host: 'usgsHydrography',
      path: '/arcgis/rest/services/wbd/MapServer',
      drawing: drawSublayers([2, 3, 4, 5, 6], esriFillSymbol('#0ea5e9', '#38bdf8', 1.4, 0)),
      maxNativeZoom: 16,
      opacity: 0.85,
      attribution: 'Watersheds © USGS WBD',
    },
    maritimeLimits: {
      label: markForTranslation('Maritime limits / EEZ (NOAA)'),
      icon: 'globe',
      group: 'marine',
      kind: 'arcgis',
      host: 'noaaMaritime',
      path: '/arcgis/rest/services/MaritimeBoundaries/US_Maritime_Limits_Boundaries/MapServer',
      maxNativeZoom: 14,
      opacity: 0.85,
      attribution: '© NOAA Maritime Boundaries',
    },
    wildfire: {
      label: markForTranslation('Active wildfires (NIFC)'),
      icon: 'warning',
      group: 'weather',
      isLive: true,
      load: pageAction('loadWildfirePerimeters'),
      kind: 'feed',
      host: 'wildfires',
      path: '/arcgis/rest/services/WFIGS_Interagency_Perimeters_Current/FeatureServer/0/query?where=poly_GISAcres%3E100&outFields=poly_IncidentName,poly_GISAcres,attr_FireDiscoveryDateTime&returnGeometry=true&outSR=4326&geometryPrecision=4&maxAllowableOffset=0.005&resultRecordCount=600&f=geojson',
      opacity: 0.7,
    },
    fireHotspots: {
      label: markForTranslation('Satellite fire detections, 48h (VIIRS)'),
      icon: 'warning',
      group: 'weather',
      isLive: true,
      // Wrapped in a function to pass `force` as true each time the overlay is put on the map.
      // With the bare action, as in the other feeds, the argument would be left to whoever runs
      // the hook.
      load: () => loadFireHotspots(true),
      kind: 'feed',
      host: 'fireDetections',
      path: '/arcgis/rest/services/Satellite_VIIRS_Thermal_Hotspots_and_Fire_Activity/FeatureServer/0/query?where=hours_old%20%3C%3D%2048&geometry={box}&geometryType=esriGeometryEnvelope&inSR=4326&outFields=frp,confidence,hours_old,esritimeutc,daynight&returnGeometry=true&outSR=4326&resultRecordCount=4000&f=geojson',
      opacity: 0.9,
      attribution: 'Fire detections © NASA FIRMS (VIIRS) via Esri',
    },
    snowDepth: {
      label: markForTranslation('Snow depth (NOAA NOHRSC)'),
      icon: 'snow',
      group: 'weather',
      place: 'last',
      isLive: true,
      kind: 'arcgis',
      host: 'noaaWeather',
      path: '/raster/rest/services/snow/NOHRSC_Snow_Analysis/MapServer',
      layers: 'show:3',
      options: { _hourly: true },
      maxNativeZoom: 12,
      opacity: 0.7,
      attribution: 'Snow depth © NOAA NOHRSC',
    },
    smoke: {
      label: markForTranslation('Smoke forecast, near surface (NOAA)'),
      icon: 'wind',
      group: 'weather',
      place: 'first',
      isLive: true,
      kind: 'tiles',
      options: { _hourly: true },
      host: 'noaaWeather',
      path: '/raster/rest/services/air_quality/ndgd_smoke_sfc_1hr_avg_time/ImageServer/exportImage?bbox={bbox-epsg-3857}&bboxSR=3857&imageSR=3857&size=256,256&format=png32&transparent=true&f=image',
      maxNativeZoom: 9,
      opacity: 0.7,
      attribution: 'Near-surface smoke forecast © NOAA',
    },
    reservations: {
      label: markForTranslation('Tribal lands / Reservations'),
      icon: 'publiclands',
      group: 'fieldData',
      load: pageAction('loadReservations'),
      kind: 'feed',
      host: 'tribalLands',
      path: '',
      options: { _labelField: 'name', _labelColor: '#b45309' },
      opacity: 0.5,
      attribution: 'Tribal lands © US Census TIGER (public domain)',
    },
    huntUnits: {
      label: markForTranslation('Hunt units (FWS refuges)'),
      icon: 'publiclands',
      group: 'fieldData',
      load: pageAction('loadHuntUnits'),
      kind: 'feed',
      host: 'huntUnits',
      path: '',
      opacity: 0.7,
      attribution: 'Hunt units © US Fish & Wildlife Service (public domain)',
    },
    avalanche: {
      label: markForTranslation('Avalanche danger (avalanche.org)'),
      icon: 'warning',
      group: 'weather',
      isLive: true,
      load: pageAction('loadAvalancheForecast'),
      kind: 'feed',
      host: 'avalancheForecast',
      path: '/v2/public/products/map-layer',
      opacity: 0.7,
    },
    slopeAngle: {
      label: markForTranslation('Slope Angle'),
      icon: 'terrain',
      group: 'terrain',
      kind: 'computed',
      toggle: pageAction('toggleSlopeAngle'),
    },
    slopeAspect: {
      label: markForTranslation('Slope Aspect'),
      icon: 'bearing',
      group: 'terrain',
      kind: 'computed',
      toggle: pageAction('toggleSlopeAspect'),
    },
    sunShade: {
      label: markForTranslation('Sun & shade'),
      icon: 'sun',
      group: 'terrain',
      kind: 'computed',
      toggle: pageAction('toggleSunShade'),
      startsOff: true,
    },
    terrainBands: {
      label: markForTranslation('Custom terrain coloring'),
      icon: 'terrain',
      group: 'terrain',
      kind: 'computed',
      toggle: pageAction('toggleTerrainBands'),
      startsOff: true,
    },
  }),
);
