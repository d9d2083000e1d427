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

/** A server draws the images: as tiles, or on request as an ArcGIS map service or a WMS. */
export type ImageOverlay = {
  kind: 'tiles' | 'arcgis' | 'wms';
  host: ServiceName;
  path: string;
  /** The visible sublayers of an ArcGIS service, the layers of a WMS. */
  layers?: string;
  /** What an ArcGIS service draws in place of its own style. */
  drawing?: object;
  minZoom?: number;
  /** The highest zoom with images of its own. */
  maxNativeZoom: number;
  opacity: number;
  attribution: string;
  options?: Partial<TileLayerOptions>;
};

/** Its features are loaded when it is put on the map. */
export type FeedOverlay = {
  kind: 'feed';
  opacity: number;
  attribution?: string;
  options?: Partial<GeoJsonOverlayOptions>;
};

/** Made by a feature of the app: terrain shadings, the grid and the wind. */
type ComputedOverlay = { kind: 'computed' };

/** The label is in English, for `translateText`. */
export type Overlay = { label: string; icon: string } & (ImageOverlay | FeedOverlay | ComputedOverlay);

const drawSublayers = (ids: number[], symbol: object, labelSymbol?: object, labelField?: string) =>
  buildArcgisDynamicLayers(ids.map((id) => [id, symbol, labelSymbol, labelField]));

export const overlayTable: ReadonlyMap<string, Overlay> = new Map(
  Object.entries<Overlay>({
    hillshade: {
      label: markForTranslation('Hillshade (worldwide)'),
      icon: 'hillshade',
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
      kind: 'tiles',
      host: 'iowaMesonet',
      path: '/cache/tile.py/1.0.0/nexrad-n0q-900913/{z}/{x}/{y}.png',
      maxNativeZoom: 17,
      opacity: 0.65,
      attribution: 'NEXRAD © Iowa Environmental Mesonet',
    },
    blmPlss: {
      label: markForTranslation('PLSS survey grid (BLM)'),
      icon: 'globe',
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
      kind: 'feed',
      opacity: 0.85,
      attribution: 'Earthquakes © USGS (public domain)',
    },
    nlcdLandCover: {
      label: markForTranslation('Land cover (NLCD)'),
      icon: 'publiclands',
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
      kind: 'arcgis',
      host: 'noaaMaritime',
      path: '/arcgis/rest/services/MaritimeBoundaries/US_Maritime_Limits_Boundaries/MapServer',
      maxNativeZoom: 14,
      opacity: 0.85,
      attribution: '© NOAA Maritime Boundaries',
    },
    wildfire: { label: markForTranslation('Active wildfires (NIFC)'), icon: 'warning', kind: 'feed', opacity: 0.7 },
    fireHotspots: {
      label: markForTranslation('Satellite fire detections, 48h (VIIRS)'),
      icon: 'warning',
      kind: 'feed',
      opacity: 0.9,
      attribution: 'Fire detections © NASA FIRMS (VIIRS) via Esri',
    },
    snowDepth: {
      label: markForTranslation('Snow depth (NOAA NOHRSC)'),
      icon: 'snow',
      kind: 'arcgis',
      host: 'noaaWeather',
      path: '/raster/rest/services/snow/NOHRSC_Snow_Analysis/MapServer',
      layers: 'show:3',
      maxNativeZoom: 12,
      opacity: 0.7,
      attribution: 'Snow depth © NOAA NOHRSC',
    },
    smoke: {
      label: markForTranslation('Smoke forecast, near surface (NOAA)'),
      icon: 'wind',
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
      kind: 'feed',
      options: { _labelField: 'name', _labelColor: '#b45309' },
      opacity: 0.5,
      attribution: 'Tribal lands © US Census TIGER (public domain)',
    },
    huntUnits: {
      label: markForTranslation('Hunt units (FWS refuges)'),
      icon: 'publiclands',
      kind: 'feed',
      opacity: 0.7,
      attribution: 'Hunt units © US Fish & Wildlife Service (public domain)',
    },
    avalanche: {
      label: markForTranslation('Avalanche danger (avalanche.org)'),
      icon: 'warning',
      kind: 'feed',
      opacity: 0.7,
    },
    slopeAngle: { label: markForTranslation('Slope Angle'), icon: 'terrain', kind: 'computed' },
    slopeAspect: { label: markForTranslation('Slope Aspect'), icon: 'bearing', kind: 'computed' },
    sunShade: { label: markForTranslation('Sun & shade'), icon: 'sun', kind: 'computed' },
    terrainBands: { label: markForTranslation('Custom terrain coloring'), icon: 'terrain', kind: 'computed' },
    utmGrid: { label: markForTranslation('UTM / MGRS grid'), icon: 'globe', kind: 'computed' },
    windPlot: { label: markForTranslation('Wind barbs (Open-Meteo)'), icon: 'wind', kind: 'computed' },
  }),
);
