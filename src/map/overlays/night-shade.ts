/**
 * Red light leaves one colour, so brightness has to tell the map from what lies on it. A shade over the basemap and the
 * overlays keeps them dark; items, drawings and labels above it stay light. The page's filter then turns all of it red.
 */
import { currentBaseKey } from '../basemaps/layer-catalogue';
import { addStyleLayer } from '../drawing/drawing-layers';
import { floors } from '../drawing/floors';
import type { MapView } from '../map-view';

export const nightShade = 'night-shade';

/** How bright the land is where the filter shows it dark and still tells contours, woods and water apart. */
const readableLand = 0.3;
const darkMap = 0.2;

export const isRedLight = (): boolean => document.documentElement.dataset.nightmode === 'red';

/** To be called after a style load, before its first frame, and when the night mode changes. */
export function applyNightShade(map: MapView | null): void {
  const isRed = isRedLight();
  try {
    if (!map || isRed === Boolean(map.getLayer(nightShade))) return;
    if (isRed) addStyleLayer(map, { id: nightShade, type: 'background', paint: shadeFor(map) }, floors.shade);
    else map.removeLayer(nightShade);
  } catch {
    // A style that is still loading gets its shade when it is there.
  }
}

/** Dark maps are lifted out of the black, in which the filter would lose land and sea. */
function shadeFor(map: MapView) {
  const land = measureLand(map);
  if (land < darkMap) return { 'background-color': '#737373', 'background-opacity': 0.4 };
  return { 'background-color': '#000000', 'background-opacity': Math.max(0, 1 - readableLand / land) };
}

/** From 0 to 1. Maps made of pictures have no background: all are light but those with a dark name. */
function measureLand(map: MapView): number {
  const background = map.getLayersOrder().find((id) => map.getLayer(id)?.type === 'background');
  const color = background && map.getPaintProperty(background, 'background-color');
  if (typeof color !== 'string') return /dark|night/i.test(currentBaseKey()) ? 0 : 1;
  const canvas = new OffscreenCanvas(1, 1).getContext('2d');
  if (!canvas) return 1;
  canvas.fillStyle = color;
  const hex = String(canvas.fillStyle); // the browser's own notation: #rrggbb
  return Number.parseInt(hex.slice(3, 5), 16) / 255;
}
