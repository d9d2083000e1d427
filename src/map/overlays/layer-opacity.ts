/** An overlay is as opaque as its slider says; its shapes keep what their own style makes of that. */
import { currentMap } from '../map-view';

type Paint = Record<string, unknown>;

/** What the slider scales, and what it sets, in each type of layer. */
const scaled: Record<string, string[]> = {
  fill: ['fill-opacity'],
  line: ['line-opacity'],
  circle: ['circle-opacity', 'circle-stroke-opacity'],
  hillshade: ['hillshade-exaggeration'],
};
const replaced: Record<string, string[]> = { symbol: ['text-opacity', 'icon-opacity'], raster: ['raster-opacity'] };

/** The paint values that give a layer this opacity. */
export const opacityPaint = (type: string, opacity: number, paint: Paint = {}): Paint =>
  Object.fromEntries([
    ...(scaled[type] ?? []).map((property) => [property, scale(paint[property] ?? 1, opacity)]),
    ...(replaced[type] ?? []).map((property) => [property, opacity]),
  ]);

/** `own` is a number, or says how the opacity changes with the zoom: such curves have to stay outermost. */
function scale(own: unknown, factor: number): unknown {
  if (typeof own === 'number') return own * factor;
  if (Array.isArray(own)) {
    const firstOutput = { interpolate: 4, step: 2 }[String(own[0])];
    if (!firstOutput) return ['*', own, factor];
    return own.map((part, index) => (index >= firstOutput && index % 2 === 0 ? scale(part, factor) : part));
  }
  const { stops, ...curve } = own as { stops?: [number, unknown][] };
  return stops ? { ...curve, stops: stops.map(([zoom, value]) => [zoom, scale(value, factor)]) } : factor;
}

/** `paint` is the layer's own, with which it would be drawn without a slider. */
export function setLayerOpacityByType(layerId: string, type: string, opacity: number, paint?: Paint): void {
  const map = currentMap();
  if (!map?.getLayer(layerId)) return;
  for (const [property, value] of Object.entries(opacityPaint(type, opacity, paint))) {
    map.setPaintProperty(layerId, property as 'fill-opacity', value as number);
  }
}
