/** The user's preferences: one record, read and written in place by every feature. Each write is followed by a save. */

import type { LatLng } from '../geo/lat-lng';
import type { AngleUnit, AreaUnitChoice, CoordFormat, DistanceUnit, ElevationUnit, NorthReference } from '../geo/units';
import { moduleState } from '../module-state';

export type OverlayStateEntry = {
  on?: boolean;
  /** From 0 to 1. */
  opacity?: number;
};

export type TerrainBandSpec = {
  variable: 'elevation' | 'slope' | 'aspect';
  bands: { min: number; max: number; color: string }[];
};

export type Settings = {
  // Units
  coordFormat: CoordFormat;
  distUnit: DistanceUnit;
  elevUnit: ElevationUnit;
  areaUnit: AreaUnitChoice;
  bearingUnit: AngleUnit;
  northRef: NorthReference;

  // Appearance
  theme: 'dark' | 'light' | 'system';
  accent?: string;
  nightMode: 'off' | 'auto' | 'on' | 'red';
  desktopDensity?: 'comfortable' | 'compact';
  gloveMode?: boolean;
  colorblind?: boolean;
  keepScreenOn: boolean;

  // What stands on the map
  showLabels: boolean;
  labelSize: 'sm' | 'md' | 'lg';
  showCrosshair: boolean;
  crosshairStyle: 'classic' | 'new' | 'off';
  hideCoords: boolean;
  hideWeather: boolean;
  hideScale: boolean;
  hideControls: boolean;
  hideTools: boolean;
  circularScale: boolean;

  // The map
  mapMode: 'recreation' | 'sar';
  mapTitle: string;
  baseLayer: string;
  mapCenter: LatLng | null;
  mapZoom: number | null;
  /** From 0 to 100; 50 leaves the map as it is. */
  mapBrightness: number;
  vectorArchiveStyle: 'archive' | 'auto' | 'osm-bright' | 'positron' | 'generic';
  /** Layer catalogue ids with the prefix "bm:", "ov:" or "tw:". */
  catalogHidden: string[];

  // Overlays. Besides the catalogue's ids, keys are "base:" with a basemap key and "archive:" with an archive id.
  overlayState: Record<string, OverlayStateEntry>;
  /** From back to front; absent until it is first saved. */
  overlayOrder?: string[];
  styleTweaks: string[];
  styleTweaksOff: string[];
  /** A number is in the elevation unit. */
  contourInterval: 'auto' | number;
  windPlot: boolean;
  /** Milliseconds since 1970; without it the sun stands as it does now. */
  sunShadeTime?: number | null;
  terrainBands?: TerrainBandSpec;

  // Items, tracks and routes
  defaultColor: string;
  trackDetail: 'low' | 'medium' | 'high' | 'highest';
  snapTo: boolean;
  tapMeasureGps: boolean;

  // Team and account
  localTakMesh: boolean;
  takTeam: string;
  /** Absent counts as on. */
  accountSync?: boolean;

  /** Set once the label switch of older records was reset: first off, then on. */
  _mLabelsOptIn?: 1;
  _mLabelsOn?: 1;
  /** Nothing reads it, but stored records hold it. */
  gpsAccuracy: boolean;
};

export const defaultBaseLayer = 'vector:vt-eclipse';

export const defaultSettings = (): Settings => ({
  coordFormat: 'dd',
  distUnit: 'imperial',
  elevUnit: 'ft',
  areaUnit: 'auto',
  bearingUnit: 'deg',
  northRef: 'true',

  theme: 'system',
  nightMode: 'off',
  keepScreenOn: false,

  showLabels: true,
  labelSize: 'md',
  showCrosshair: true,
  crosshairStyle: 'classic',
  hideCoords: false,
  hideWeather: false,
  hideScale: false,
  hideControls: false,
  hideTools: false,
  circularScale: false,

  mapMode: 'recreation',
  mapTitle: 'Untitled Map',
  baseLayer: defaultBaseLayer,
  mapCenter: null,
  mapZoom: null,
  mapBrightness: 50,
  vectorArchiveStyle: 'archive',
  catalogHidden: [],

  overlayState: {},
  styleTweaks: ['contours', 'borders'],
  styleTweaksOff: [],
  contourInterval: 'auto',
  windPlot: false,

  defaultColor: '#ef4444',
  trackDetail: 'medium',
  snapTo: true,
  tapMeasureGps: false,

  localTakMesh: true,
  takTeam: 'Cyan',

  gpsAccuracy: true,
});

export const settings: Settings = moduleState(defaultSettings);
