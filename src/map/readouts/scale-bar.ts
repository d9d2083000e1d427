/** The scale of the map: a metric and an imperial bar on one baseline, the chosen system on top. */
import type { IControl, Map as RendererMap } from 'maplibre-gl';
import { equatorRadius } from '../../core/geo/great-circle';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { settings } from '../../core/settings/settings';
import { isFollowMove } from '../camera/follow-moves';
import { createThrottle } from './throttle';
import './scale-bar.css';

/** A round length, and how long it is on the screen in CSS pixels. */
export type ScaleBarEntry = { value: number; unit: 'm' | 'km' | 'ft' | 'mi'; px: number };

const tileSize = 512; // CSS pixels at the renderer's whole zoom levels
const metresPerFoot = 0.3048;
const feetPerMile = 5280;
/**
 * The widest a bar may get, in CSS pixels.
 */
const maxBarWidth = 110;
const tickHeight = 5;
const labelFont = '600 9.5px ui-monospace, monospace';

/**
 * The length of the parallel divided by the width of the world in pixels. At zoom 0 on the equator
 * that is about 78271.5 m; each zoom level halves it, and so does going to 60 degrees of latitude.
 */
export const metersPerPixel = (zoom: number, latitude: number): number =>
  (2 * Math.PI * equatorRadius * Math.cos((latitude * Math.PI) / 180)) / (tileSize * 2 ** zoom);

/** The largest of 1, 2 and 5 times a power of ten that isn't above the number. */
export function niceScaleValue(x: number): number {
  // Written as a negation so that NaN gives 0 too.
  if (!(x > 0)) return 0;
  const power = 10 ** Math.floor(Math.log10(x));
  // The steps are tried from the largest. For 357.6 the power is 100 and 3.576 reaches 2 but not
  // 5, so the result is 200.
  return ([5, 2].find((step) => x / power >= step) ?? 1) * power;
}

type Unit = [name: ScaleBarEntry['unit'], metres: number];

/**
 * The large unit is used once a whole one fits: 999 m stay in metres. The length in pixels comes
 * from the rounded value, so the bar fits the width: 109 m across 110 pixels give 100 m and about
 * 100.9 pixels.
 */
function fitScaleBar(metresPerPixel: number, width: number, small: Unit, large: Unit): ScaleBarEntry {
  const span = metresPerPixel * width;
  const [unit, size] = span >= large[1] ? large : small;
  const value = niceScaleValue(span / size);
  return { value, unit, px: (value * size) / metresPerPixel };
}

export const computeScaleBars = (metresPerPixel: number, maxWidth = maxBarWidth) => ({
  metric: fitScaleBar(metresPerPixel, maxWidth, ['m', 1], ['km', 1000]),
  imperial: fitScaleBar(metresPerPixel, maxWidth, ['ft', metresPerFoot], ['mi', feetPerMile * metresPerFoot]),
});

/**
 * Going back through Number removes the zeros that toPrecision adds, so 1.00 is shown as 1.
 */
export const formatScaleNumber = (v: number): string => String(v >= 100 ? Math.round(v) : Number(v.toPrecision(3)));

export const formatScaleLabel = ({ value, unit }: ScaleBarEntry): string => `${formatScaleNumber(value)} ${unit}`;

const state = moduleState(() => ({ ruler: undefined as CanvasRenderingContext2D | undefined }));

/** The font is set once: the browser brings the styles of the whole page up to date for it. */
function makeRuler(): CanvasRenderingContext2D {
  const ruler = document.createElement('canvas').getContext('2d') as CanvasRenderingContext2D;
  ruler.font = labelFont;
  return ruler;
}

/**
 * Where no canvas context is to be had, setting the font throws and the width is estimated: 30
 * pixels for '100 m'. The ruler then stays unset, and the next call tries again.
 */
export function measureLabelWidth(text: string): number {
  try {
    state.ruler ??= makeRuler();
    return Math.ceil(state.ruler.measureText(text).width);
  } catch {
    return 6 * text.length; // about the font's width
  }
}

/** The shared baseline from its left end, with ticks: both ways there, up at the first length, down at the second. */
export function scaleBarPath(x: number, y: number, p1: number, p2: number): string {
  // Two decimals, with trailing zeros dropped by Number: 65.877 becomes 65.88 and 102.00 becomes
  // 102.
  const at = (offset: number) => Number((x + offset).toFixed(2));
  const [top, bottom] = [y - tickHeight, y + tickHeight];
  return `M${at(0)} ${top}V${bottom}M${at(0)} ${y}H${at(Math.max(p1, p2))}M${at(p1)} ${y}V${top}M${at(p2)} ${y}V${bottom}`;
}

export function createSvgElement(name: string, attributes: Record<string, string | number>, text?: string): SVGElement {
  // Without the SVG namespace the browser would make unknown HTML elements and draw nothing.
  const element = document.createElementNS('http://www.w3.org/2000/svg', name);
  setAttributes(element, attributes);
  if (text !== undefined) element.textContent = text;
  return element;
}

function setAttributes(element: SVGElement, attributes: Record<string, string | number>): void {
  // Attributes rather than properties, since SVG properties such as viewBox are read-only objects.
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, String(value));
}

/** Made once, and changed while the map moves: new elements would cost more at every step. */
function makeDrawing() {
  const drawing = createSvgElement('svg', { height: 32, 'aria-hidden': 'true' });
  // The halo comes first, because later elements are painted over earlier ones. Both get the same
  // path.
  const bars = ['sb-halo', 'sb-ink'].map((name) => createSvgElement('path', { class: name }));
  const labels = [9, 31].map((y) => createSvgElement('text', { x: 5, y }, ''));
  drawing.append(...bars, ...labels);
  return {
    drawing,
    show(top: ScaleBarEntry, bottom: ScaleBarEntry): void {
      const texts = [top, bottom].map(formatScaleLabel);
      // The path starts at 2 and the labels at 5, hence 3 more for a label. The 4 leaves about 2
      // pixels free on both sides: a bar of 100.9 makes the drawing 105 wide.
      const width = 4 + Math.ceil(Math.max(top.px, bottom.px, ...texts.map((text) => measureLabelWidth(text) + 3)));
      setAttributes(drawing, { width, viewBox: `0 0 ${width} 32` });
      for (const bar of bars) bar.setAttribute('d', scaleBarPath(2, 16, top.px, bottom.px));
      for (const [index, text] of texts.entries()) {
        // The text is written only when it differs, as most steps of a move change just the
        // lengths.
        if (labels[index].textContent !== text) labels[index].textContent = text;
      }
    },
  };
}

/**
 * A control that can be added, removed and added again. Moves ask for a redraw through the
 * throttle, while the end of a move and a resize draw at once. Between onRemove and the next onAdd
 * the map and element are null, and drawing does nothing.
 */
export class ScaleBarControl implements IControl {
  #map: RendererMap | null = null;
  #element: HTMLElement | null = null;
  /**
   * What the bars show now, as one string, so that an unchanged scale costs no work on the page.
   */
  #drawnKey = '';
  #bars: ReturnType<typeof makeDrawing> | null = null;
  readonly #isMetric: () => boolean;
  readonly #redraw = createThrottle(() => this.#draw());

  /**
   * Takes a function, not a value: it is asked at each draw, so a changed setting needs no new
   * control. Without it the imperial bar is on top.
   */
  constructor({ metric = () => false }: { metric?: () => boolean } = {}) {
    this.#isMetric = metric;
  }

  onAdd(map: RendererMap): HTMLElement {
    this.#map = map;
    this.#element = document.createElement('div');
    this.#element.className = 'maplibregl-ctrl maplibregl-ctrl-scale quarl-scalebar';
    this.#element.setAttribute('role', 'img');
    this.#bars = makeDrawing();
    this.#element.append(this.#bars.drawing);
    map.on('move', this.#redraw.request);
    map.on('moveend', this.#rest);
    map.on('resize', this.update);
    // Has to follow the assignments above, as drawing gives up without a map and an element.
    this.update();
    return this.#element;
  }

  onRemove(): void {
    this.#redraw.cancel();
    // Removing a listener takes the very function that was added, which is why #rest and update
    // are fields holding arrow functions.
    this.#map?.off('move', this.#redraw.request);
    this.#map?.off('moveend', this.#rest);
    this.#map?.off('resize', this.update);
    this.#element?.remove();
    this.#map = null;
    this.#element = null;
    // Without this, adding the control again at the same scale would find the key unchanged and
    // leave the new drawing empty.
    this.#drawnKey = '';
  }

  /**
   * The end of a follow move doesn't force a draw; its move events still go through the throttle.
   */
  readonly #rest = (event: object): void => {
    if (!isFollowMove(event)) this.update();
  };

  /** Draws at once, if the bars have changed. */
  readonly update = (): void => this.#redraw.runNow();

  #draw(): void {
    if (!this.#map || !this.#element) return;
    const scale = metersPerPixel(this.#map.getZoom(), this.#map.getCenter().lat);
    // A scale that is zero, infinite or NaN leaves the last bars standing.
    if (!(scale > 0 && scale < Number.POSITIVE_INFINITY)) return;
    const { metric, imperial } = computeScaleBars(scale);
    const isMetric = this.#isMetric();
    // Lengths are compared in whole pixels, so a small move to the north or south, which changes
    // the scale slightly, is mostly skipped. The unit system is part of the key, because it alone
    // can swap the bars.
    const key = [metric, imperial].flatMap((bar) => [bar.value, bar.unit, Math.round(bar.px)]);
    const drawnKey = [isMetric, ...key].join('|');
    if (drawnKey === this.#drawnKey) return;
    this.#drawnKey = drawnKey;
    if (isMetric) this.#bars?.show(metric, imperial);
    else this.#bars?.show(imperial, metric);
    const title = `${formatScaleLabel(metric)} · ${formatScaleLabel(imperial)}`;
    // The lengths can change while the values stay the same, and then the title and the spoken
    // label are still right.
    if (this.#element.title === title) return;
    this.#element.title = title;
    this.#element.ariaLabel = translateText('Scale: {trim} {unit}, {trim2} {unit2}', {
      trim: formatScaleNumber(metric.value),
      unit: metric.unit,
      trim2: formatScaleNumber(imperial.value),
      unit2: imperial.unit,
    });
  }
}

/**
 * The setting is read while drawing, so a change of units shows with the next draw, such as one
 * started by update.
 */
export const scaleControl = new ScaleBarControl({ metric: () => settings.distUnit === 'metric' });
