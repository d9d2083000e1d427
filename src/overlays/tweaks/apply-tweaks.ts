/** Brings the style tweaks that are on onto the map, and takes the others off. */
import type { StyleSpecification, VectorSourceSpecification } from 'maplibre-gl';
import { recordError } from '../../core/error-log';
import * as hooks from '../../map/map-hooks';
import { mapReady } from '../../map/map-ready';
import { currentMap, type MapView } from '../../map/map-view';
import { connectSource, listWorldSources } from '../../map/renderer/url-schemes';
import { worldTileScheme } from '../../map/renderer/world-tile-source';
import { restyleBasemapBoundaries, restyleBoundaryLabels } from './basemap-borders';
import { plainTweakLayers } from './plain-layers';
import { activeStyleTweaks, type StyleTweak, styleTweakKinds, type TweakDrawing } from './tweak-choice';
import { placeTweakLayers, removeTweakLayers } from './tweak-layers';

/**
 * Tweaks with data of their own: what loads the code that adds their layers, which is then given those that are still on.
 * It runs at every application, so what is there already stays. After each wait it looks again whether its tweak is on.
 */
const drawings: Partial<Record<TweakDrawing, () => Promise<(tweaks: StyleTweak[]) => unknown>>> = {
  labels: async () => (await import('./labels')).openLabels(),
  parks: async () => (await import('./parks')).openParks(),
  contours: async () => (await import('./contours')).addContourLayers,
  counties: async () => (await import('./county-lines')).addCountyLines,
  overpass: async () => (await import('../points/poi-layers')).addOverpassLayers,
};

/** To be called after a style load, and after every change of what the tweaks are drawn from. */
export function applyStyleTweaks(): void {
  const map = currentMap();
  const style = map?.getStyle();
  if (!map || !style) return;
  const active = activeStyleTweaks();
  removeTweakLayers((tweak) => !active.includes(tweak));
  restyleBoundaryLabels(style);
  restyleBasemapBoundaries(style, active.includes('borders'));
  drawPlainTweaks(map, style, active);
  for (const drawing of Object.keys(drawings) as TweakDrawing[]) void drawSpecial(drawing);
}

function drawPlainTweaks(map: MapView, style: StyleSpecification, active: StyleTweak[]): void {
  const plain = active.filter((tweak) => !styleTweakKinds[tweak].special);
  if (plain.length === 0) return;
  const source = styleTweakSource(map, style);
  const layers = plain.flatMap((tweak) => plainTweakLayers(tweak, source));
  placeTweakLayers(layers.sort((a, b) => heightOf(a) - heightOf(b)));
}

type PlainLayer = ReturnType<typeof plainTweakLayers>[number];

/** Areas lie below the lines of waters, and those below roads and borders. */
function heightOf(layer: PlainLayer): number {
  if (layer.type === 'fill') return 0;
  const isOfWater = ['ocean', 'water_polygons', 'water_lines'].includes(layer['source-layer']);
  return layer.type === 'line' && isOfWater ? 1 : 2;
}

const ownSource = 'quarl-style-tweaks';

/** Over a basemap that is drawn from the same tiles, they are its own: none loads twice. */
function styleTweakSource(map: MapView, style: StyleSpecification): string {
  const [present] = listWorldSources(style);
  if (present) return present;
  const source: VectorSourceSpecification = {
    type: 'vector',
    scheme: 'xyz',
    tiles: [`${worldTileScheme}://{z}/{x}/{y}`],
    attribution: '© OpenStreetMap contributors',
    bounds: [-180, -85.0511287798066, 180, 85.0511287798066],
    minzoom: 0,
    maxzoom: 14,
  };
  connectSource(source);
  map.addSource(ownSource, source);
  return ownSource;
}

async function drawSpecial(drawing: TweakDrawing): Promise<void> {
  const isDrawn = () => activeStyleTweaks().filter((tweak) => styleTweakKinds[tweak].special === drawing);
  if (isDrawn().length === 0) return;
  await mapReady(); // the basemap comes first
  try {
    const draw = await drawings[drawing]?.();
    if (isDrawn().length > 0) await draw?.(isDrawn());
  } catch (error) {
    recordError(error, drawing);
    console.warn(`[${drawing}]`, error);
  }
}

hooks.applyStyleTweaks.connect(applyStyleTweaks);
hooks.registerPoiIcon.connect(async (id, map) => (await import('./poi-icons')).registerPoiIcon(id, map));
