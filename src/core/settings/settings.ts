/** The user's preferences: one record, read and written in place by every feature. Each write is followed by a save. */

import type { LatLng } from '../geo/lat-lng';
import { moduleState } from '../module-state';
import type { SettingChoice, SettingWithChoices } from './setting-choices';

export type OverlayStateEntry = {
  on?: boolean;
  /** From 0 to 1. */
  opacity?: number;
};

export type TerrainBandSpec = {
  variable: 'elevation' | 'slope' | 'aspect';
  bands: { min: number; max: number; color: string }[];
};

type Chosen = { [Name in SettingWithChoices]: SettingChoice<Name> };

/** A record that was never changed lacks these; `choiceOf` says what they are then. */
type Optional = 'accent' | 'desktopDensity' | 'gloveMode' | 'colorblind' | 'accountSync';

export type Settings = Omit<Chosen, Optional> &
  Partial<Pick<Chosen, Optional>> & {
    // The map
    mapTitle: string;
    baseLayer: string;
    mapCenter: LatLng | null;
    mapZoom: number | null;
    /** From 0 to 100; 50 leaves the map as it is. */
    mapBrightness: number;
    circularScale: boolean;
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

    // Items and team
    defaultColor: string;
    localTakMesh: boolean;
    takTeam: string;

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
