/** Range rings around the middle of the map, with a compass rose that turns with it. */
import { formatScaleDistance, niceStepForSpan } from '../../core/geo/distances';
import { moduleState } from '../../core/module-state';
import { settings } from '../../core/settings/settings';
import { saveSettings } from '../../core/settings/settings-storage';
import { oncePerFrame } from '../../core/timing';
import * as hooks from '../../map/map-hooks';
import { currentMap, type MapView } from '../../map/map-view';
import { draw, html, nothing, svg } from '../../ui/markup';
import './circular-scale.css';

/**
 * Multiples of the step that `layOutScale` picks, so the outermost circle lies at three times the
 * inner radius. The cross ticks there name the second and third ring by hand, so a change here
 * needs one there too.
 */
const rings = [1, 2, 3];
const labelAngle = 152; // degrees from the top of the screen, where few other readouts are
const smallRose = 80; // pixels; below, only the four main letters fit

type Point = { x: number; y: number };
export type ScaleView = {
  width: number;
  height: number;
  centre: Point;
  metresPerPixel: number;
  /** Where the map is turned to, in degrees. */
  bearing: number;
  isMetric: boolean;
};

/**
 * Not null just as long as the overlay is in the page and both listeners are attached. The map is
 * kept with it, so that they are taken off the map they were put on, even when `currentMap` gives
 * another by then.
 */
const state = moduleState(() => ({ shown: null as { map: MapView; overlay: HTMLElement } | null }));

/** At an angle in degrees clockwise from the top of the screen. */
const pointAt = ({ x, y }: Point, angle: number, radius: number): Point => {
  // Screen y grows downwards, hence the minus before the cosine: angle 0 lies above the centre, 90
  // to its right.
  const radians = (angle * Math.PI) / 180;
  return { x: x + radius * Math.sin(radians), y: y - radius * Math.cos(radians) };
};

const write = ({ x, y }: Point): string => `${x.toFixed(1)} ${y.toFixed(1)}`;

/**
 * The test for 90 has to come first, since those angles also divide by 30. So 90 gives 10 pixels,
 * 60 gives 7 and 40 gives 4.
 */
function tickLength(angle: number): number {
  if (angle % 90 === 0) return 10;
  return angle % 30 === 0 ? 7 : 4;
}

const everyTenDegrees = Array.from({ length: 36 }, (_, index) => index * 10);
const quarters = [0, 90, 180, 270];

const roseLetters = ['N', 'NE', 'E', 'SE', 'S', 'SW', 'W', 'NW'];

/** What there is to draw, in pixels; null when the view has no size. */
export function layOutScale({ width, height, centre, metresPerPixel, bearing, isMetric }: ScaleView) {
  const step = niceStepForSpan(metresPerPixel, Math.min(width, height), isMetric);
  // Written this way round so that NaN ends here as well; `step <= 0` would let it through.
  if (!(step > 0)) return null;
  // From metres on the ground to pixels: a step of 500 m at 5 m per pixel puts the rings at 100,
  // 200 and 300 pixels.
  const radius = step / metresPerPixel;
  // Taking the bearing off turns the rose against the map: with the map turned to 90, the tick for
  // north is drawn at -90, left of the centre. The distance labels leave the bearing out and so
  // keep their place on the screen.
  const stroke = (angle: number, from: number, to: number): string =>
    `M${write(pointAt(centre, angle - bearing, from))}L${write(pointAt(centre, angle - bearing, to))}`;
  // The angle that covers about 6 pixels along the ring, so the north tip stays equally wide at
  // any size: 3.4 degrees at a radius of 100. The lower bound of 1 keeps the division finite.
  const tipWidth = ((6 / Math.max(radius, 1)) * 180) / Math.PI;
  const tip = [pointAt(centre, -bearing, radius + 10)].concat(
    [-tipWidth, tipWidth].map((angle) => pointAt(centre, angle - bearing, radius + 1)),
  );
  return {
    radii: rings.map((ring) => ring * radius),
    ticks: [
      ...everyTenDegrees.map((angle) => stroke(angle, radius, radius - tickLength(angle))),
      ...[2 * radius, 3 * radius].flatMap((ring) => quarters.map((angle) => stroke(angle, ring - 5, ring + 5))),
    ].join(''),
    north: `M${tip.map(write).join('L')}Z`,
    letters: roseLetters.flatMap((text, index) =>
      index % 2 === 1 && radius < smallRose ? [] : { text, ...pointAt(centre, index * 45 - bearing, radius - 21) },
    ),
    labels: rings.map((ring) => ({
      text: formatScaleDistance(ring * step, isMetric),
      ...pointAt(centre, labelAngle, ring * radius),
    })),
  };
}

function viewOf(map: MapView): ScaleView {
  const { clientWidth: width, clientHeight: height } = map.getContainer();
  const centre = map.project(map.getCenter());
  // The scale of the map changes with latitude, so it is measured where the rings are: 100 pixels
  // across the centre that span 250 m give 2.5 m per pixel.
  const left = map.unproject([centre.x - 50, centre.y]);
  const right = map.unproject([centre.x + 50, centre.y]);
  const metresPerPixel = map.distance(left, right) / 100;
  return { width, height, centre, metresPerPixel, bearing: map.getBearing(), isMetric: settings.distUnit === 'metric' };
}

/**
 * Harmless while nothing is shown, so a change of units may call it at any time, and a frame asked
 * for just before the removal draws nothing.
 */
export function drawCircularScale(): void {
  if (!state.shown) return;
  const { map, overlay } = state.shown;
  const view = viewOf(map);
  const layout = layOutScale(view);
  draw(overlay, layout ? scaleMarkup(view.centre, layout) : nothing);
}

/** Each line and letter has a halo, so that it stands out on every map. */
const scaleMarkup = (centre: Point, layout: NonNullable<ReturnType<typeof layOutScale>>) => html`
  <svg>
    ${['cs-halo', 'cs-line'].map(
      (look) => svg`
        ${layout.radii.map((radius) => svg`<circle class=${look} cx=${centre.x} cy=${centre.y} r=${radius.toFixed(1)} />`)}
        <path class=${look} d=${layout.ticks} />
      `,
    )}
    <path class="cs-north" d=${layout.north} />
    ${layout.letters.map(({ text, x, y }) => svg`<text class="cs-letter" x=${x.toFixed(1)} y=${y.toFixed(1)}>${text}</text>`)}
    ${layout.labels.map(({ text, x, y }) => svg`<text class="cs-label" x=${x.toFixed(1)} y=${y.toFixed(1)}>${text}</text>`)}
    <circle class="cs-dot" cx=${centre.x} cy=${centre.y} r="2.5" />
  </svg>
`;

/**
 * One shared function, because `off` finds a listener only by the same reference that `on` was
 * given.
 */
const drawAtNextFrame = oncePerFrame(drawCircularScale);

/** Shows or removes the scale, as the setting says. */
export function applyCircularScale(): void {
  document.getElementById('btnCircularScale')?.setAttribute('aria-pressed', String(settings.circularScale));
  // Removing first lets this run any number of times: there is one overlay and one pair of
  // listeners at most, and they move along to a new map.
  removeScale();
  const map = currentMap();
  if (!settings.circularScale || !map) return;
  const overlay = Object.assign(document.createElement('div'), { className: 'circ-scale', ariaHidden: 'true' });
  map.getContainer().append(overlay);
  // Has to be set before the first drawing, which returns at once without it.
  state.shown = { map, overlay };
  map.on('move', drawAtNextFrame);
  map.on('resize', drawAtNextFrame);
  drawCircularScale();
}

function removeScale(): void {
  state.shown?.overlay.remove();
  state.shown?.map.off('move', drawAtNextFrame);
  state.shown?.map.off('resize', drawAtNextFrame);
  state.shown = null;
}

export function toggleCircularScale(): void {
  // Flipped before the call below, which reads the setting. The saving isn't waited for.
  settings.circularScale = !settings.circularScale;
  void saveSettings();
  applyCircularScale();
}

hooks.applyCircularScale.connect(applyCircularScale);
