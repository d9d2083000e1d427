/** The four shadings as overlays: their layers, their switches, and what changes what they show. */
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { settings, type TerrainBandSpec } from '../../core/settings/settings';
import { saveSettings, scheduleSettingsSave } from '../../core/settings/settings-storage';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import { createTileLayer, type TileLayer } from '../../map/basemaps/layer-objects';
import { currentMap } from '../../map/map-view';
import { isOverlayOn, isOverlayOnMap } from '../../map/overlays/active-overlays';
import { isRedLight } from '../../map/overlays/night-shade';
import { switchOverlay } from '../../map/overlays/overlay-switch';
import { syncOverlays, wireLayerSync } from '../../map/overlays/sync-overlays';
import { showToast } from '../../ui/toasts';
import { renderMapLegend } from './map-legend';
import { followCoverage } from './shading-coverage';
import { ensureComputedDem, releaseElevation } from './shading-elevation';
import { forgetSlopeTiles, slopeMode, terrainBandsMode } from './slope-tiles';
import { chosenSunTime, sunShadeMode, sunShadeTimeLabel } from './sun-time';
import { syncSunTimeBar } from './sun-time-bar';
import { currentTerrainBands, normalizeTerrainBandSpec } from './terrain-bands';

type ShadingKey = 'slopeAngle' | 'slopeAspect' | 'sunShade' | 'terrainBands';

/**
 * Texts and modes are functions, so that each call follows the language and the settings of that
 * moment.
 */
type Shading = {
  mode(): string;
  /** Said without a network, when no elevation is saved. */
  refusal(): string;
  /** Said where the map shows too much for slopes to be seen. */
  farOut?(): string;
  greeting(): string;
};

const shadings: Record<ShadingKey, Shading> = {
  slopeAngle: {
    // Becomes angle-red under red light, which goes before the colour-blind palette; the aspect
    // has no red variant.
    mode: () => slopeMode('angle'),
    refusal: () => translateText('Slope shading needs the elevation layer — connect once or import a DEM archive'),
    farOut: () => translateText('Zoom in to see slope-angle shading'),
    greeting: () => translateText('Slope-angle shading on · 30–45° = red (avalanche terrain)'),
  },
  slopeAspect: {
    mode: () => slopeMode('aspect'),
    refusal: () => translateText('Aspect shading needs the elevation layer — connect once or import a DEM archive'),
    farOut: () => translateText('Zoom in to see slope-aspect shading'),
    greeting: () => translateText('Slope-aspect shading on · N=blue (shaded) · S=red (sun)'),
  },
  sunShade: {
    mode: () => sunShadeMode(chosenSunTime()),
    refusal: () => needsElevation(translateText('Sun & shade')),
    farOut: () => translateText('Zoom in to see sun and shade'),
    greeting: () =>
      translateText('Sun & shade at {sunTimeLabel} · yellow = sun, blue = shade', {
        sunTimeLabel: sunShadeTimeLabel(),
      }),
  },
  terrainBands: {
    // Also stores the bands under this mode, where the tile code looks them up.
    mode: () => terrainBandsMode(currentTerrainBands()),
    refusal: () => needsElevation(translateText('Terrain coloring')),
    greeting: () => translateText('Terrain coloring on · Edit bands is under its legend'),
  },
};

const needsElevation = (what: string): string =>
  translateText('{what} needs the elevation layer — connect once or import a DEM archive', { what });

/**
 * Zoom 8 itself is near enough: 7.9 brings the warning, 8 the greeting. Without a map, this value
 * stands in and the greeting is shown.
 */
const farOutZoom = 8;

/** What was asked for last: a switch-off overtakes a switch-on that still looks for elevation. */
const state = moduleState(() => ({ wanted: new Set<ShadingKey>() }));

const shadingKeys = Object.keys(shadings) as ShadingKey[];

/**
 * Runs once for each key, at its first use; later calls of setMode find the layer in
 * overlayLayers. A stored opacity of 0 is kept, and only an absent one becomes 0.5.
 */
function createSlopeLayer(key: ShadingKey): TileLayer {
  const layer = createTileLayer('', {
    opacity: settings.overlayState[key]?.opacity ?? 0.5,
    maxNativeZoom: 12,
    maxZoom: 21,
    _isSlopeCompute: true,
  });
  // Taken before it is replaced below; calling layer.remove from inside the new function would
  // never end.
  const { remove } = layer;
  layer._onAddHook = showCompanions;
  layer.remove = () => {
    remove();
    // Asked after the removal, so this layer no longer counts. The kept tiles and the open archive
    // are shared by the four shadings and go with the last one.
    if (!shadingKeys.some(isOverlayOnMap)) {
      forgetSlopeTiles();
      releaseElevation();
    }
    showCompanions();
    return layer;
  };
  wireLayerSync(layer);
  overlayLayers.set(key, layer);
  return layer;
}

/**
 * Has to run after each change of what is on the map: it passes on the shadings that are there
 * now, and the legend is drawn again whenever their coverage changes.
 */
function showCompanions(): void {
  followCoverage(shadingKeys.filter(isOverlayOnMap), renderMapLegend);
  syncSunTimeBar();
  renderMapLegend();
}

/** With another mode, the map asks for other tiles. */
function setMode(key: ShadingKey): void {
  const layer = (overlayLayers.get(key) as TileLayer | undefined) ?? createSlopeLayer(key);
  layer.options.computeMode = shadings[key].mode();
  layer.options._isGlowing = key === 'slopeAngle' && isRedLight();
}

/** False when it was refused, or switched off meanwhile. */
async function showShading(key: ShadingKey): Promise<boolean> {
  // Noted before the wait, so that a switch-off during it can take the key out again; the check
  // after the wait then sees that.
  state.wanted.add(key);
  const hasElevation = await ensureComputedDem();
  if (!state.wanted.has(key)) return false;
  // One that was on stays on: tiles that were seen show, and the legend says that others are missing.
  if (!hasElevation && !isOverlayOn(key)) {
    showToast(shadings[key].refusal(), { type: 'warn', duration: 5000 });
    return false;
  }
  // The layer must exist and have its mode before the overlay is switched on.
  setMode(key);
  switchOverlay(key, true);
  return true;
}

async function toggleShading(key: ShadingKey, isOn: boolean): Promise<void> {
  if (!isOn) {
    // Needed even when nothing is on the map yet, since a switch-on may still be waiting.
    state.wanted.delete(key);
    switchOverlay(key, false);
    return;
  }
  // Read before showShading, which switches the overlay on itself and would make this true for a
  // fresh press as well.
  const isRestored = isOverlayOn(key); // from the last visit: nobody pressed anything
  if (!(await showShading(key)) || isRestored) return;
  const { farOut, greeting } = shadings[key];
  const isFarOut = (currentMap()?.getZoom() ?? farOutZoom) < farOutZoom;
  // Terrain bands have no such text, so they greet at any zoom.
  if (farOut && isFarOut) showToast(farOut(), { type: 'warn', duration: 3500 });
  else showToast(greeting(), 4000);
}

export const toggleSlopeAngle = (isOn: boolean) => toggleShading('slopeAngle', isOn);
export const toggleSlopeAspect = (isOn: boolean) => toggleShading('slopeAspect', isOn);
export const toggleSunShade = (isOn: boolean) => toggleShading('sunShade', isOn);
export const toggleTerrainBands = (isOn: boolean) => toggleShading('terrainBands', isOn);

/** Null is now. */
export function setSunShadeTime(time: number | null): void {
  settings.sunShadeTime = time;
  scheduleSettingsSave();
  redraw('sunShade');
}

export function setTerrainBands(spec: TerrainBandSpec): void {
  // Normalized before it is stored, so the settings hold the same form that the tiles are coloured
  // by.
  settings.terrainBands = normalizeTerrainBandSpec(spec);
  void saveSettings();
  redraw('terrainBands');
}

function redraw(key: ShadingKey): void {
  // Nothing is lost for a shading that is off, because showShading works out the mode anew when it
  // is switched on.
  if (!isOverlayOnMap(key)) return;
  setMode(key);
  // Brings the new mode to the map; setMode only writes it into the layer's options.
  syncOverlays();
  showCompanions();
}

/** In the palette of the settings and of the night mode. */
export function recolorSlopes(): void {
  // Only these two take their mode from slopeMode, where the palette is chosen.
  redraw('slopeAngle');
  redraw('slopeAspect');
}
