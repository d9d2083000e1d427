/** The chart of a measured profile, with a mark that follows the pointer. Lengths on the canvas are CSS pixels. */
import type { Profile } from './profile-path';

const height = 160;
const margin = { right: 12, top: 10, bottom: 28 };
const steps = [0, 1, 2, 3, 4];

export type ChartTexts = { distance(metres: number): string; elevation(metres: number): string };

/** Marks the sample at the pointer's horizontal position, if there is one, and gives its index. */
export function drawProfileChart(
  canvas: HTMLCanvasElement,
  profile: Profile,
  texts: ChartTexts,
  pointer: number | null = null,
): number | null {
  // Needs at least two samples: the ends of the line are read below, and placing the mark divides
  // by the distance between them.
  const { distances, elevations, total, min, max } = profile;
  const look = getComputedStyle(canvas);
  const width = canvas.clientWidth || 600;
  // Sharp on every screen; the size in CSS pixels stays.
  const density = globalThis.devicePixelRatio || 1;
  // Setting the size also clears the canvas and resets its context, so each redraw starts blank
  // and the scale below doesn't add up from one call to the next.
  canvas.width = Math.round(width * density);
  canvas.height = Math.round(height * density);
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  context.scale(density, density);
  // Must come before the labels are measured, since their width depends on it.
  context.font = `10px ${look.fontFamily}`;

  // Level ground would divide by zero. With a range of 1 it is drawn along the bottom, under
  // labels that end 1 m higher.
  const range = max - min || 1;
  // From the top down: ground between 1000 and 1200 m gets 1200, 1150, 1100, 1050 and 1000.
  const elevationLabels = steps.map((step) => texts.elevation(min + (range * (4 - step)) / 4));
  // A label ends 4 pixels before the plot, so 8 more than the widest one leaves 4 free on its
  // other side too.
  const left = Math.max(44, ...elevationLabels.map((label) => context.measureText(label).width + 8));
  const plot = { width: width - left - margin.right, height: height - margin.top - margin.bottom };
  const bottom = margin.top + plot.height;
  const x = (distance: number): number => left + (distance / total) * plot.width;
  const y = (elevation: number): number => bottom - ((elevation - min) / range) * plot.height;

  context.strokeStyle = look.getPropertyValue('--profile-grid');
  for (const step of steps) {
    const at = margin.top + (plot.height * step) / 4;
    strokePath(context, [left, at], [width - margin.right, at]);
  }

  const line = distances.map((distance, index): Spot => [x(distance), y(elevations[index])]);
  const color = look.getPropertyValue('--profile-line');
  const shade = context.createLinearGradient(0, margin.top, 0, bottom);
  shade.addColorStop(0, `color-mix(in srgb, ${color} 50%, transparent)`);
  shade.addColorStop(1, `color-mix(in srgb, ${color} 5%, transparent)`);
  // The area goes down to the bottom at the first and last known samples, not at the edges of the
  // plot, so unknown ends stay empty.
  tracePath(context, [line[0][0], bottom], ...line, [line[line.length - 1][0], bottom]);
  context.fillStyle = shade;
  context.fill();
  Object.assign(context, { strokeStyle: color, lineWidth: 2, lineJoin: 'round' });
  strokePath(context, ...line);

  context.fillStyle = look.color;
  for (const step of steps) {
    context.textAlign = 'right';
    context.fillText(elevationLabels[step], left - 4, margin.top + (plot.height * step) / 4 + 4);
    // The last one would reach over the edge.
    context.textAlign = step === 4 ? 'right' : 'center';
    const distance = (total * step) / 4;
    context.fillText(texts.distance(distance), step === 4 ? width - 2 : x(distance), height - 6);
  }

  if (pointer === null) return null;
  const [start] = line[0];
  const part = (pointer - start) / (line[line.length - 1][0] - start);
  // A pointer beside the line marks its nearest end. Rounding to an index takes the samples to be
  // evenly spaced: halfway along 100 of them, 0.5 × 99 = 49.5 gives index 50.
  const marked = Math.round(Math.min(1, Math.max(0, part)) * (distances.length - 1));
  const [at, level] = line[marked];
  Object.assign(context, { strokeStyle: look.color, lineWidth: 1, fillStyle: look.getPropertyValue('--profile-mark') });
  context.setLineDash([4, 3]);
  strokePath(context, [at, margin.top], [at, bottom]);
  context.beginPath();
  context.arc(at, level, 4, 0, 2 * Math.PI);
  context.fill();
  return marked;
}

type Spot = [x: number, y: number];

function tracePath(context: CanvasRenderingContext2D, ...spots: Spot[]): void {
  context.beginPath();
  // On an empty path the first lineTo only sets the starting point, so no moveTo is needed.
  for (const spot of spots) context.lineTo(...spot);
}

function strokePath(context: CanvasRenderingContext2D, ...spots: Spot[]): void {
  tracePath(context, ...spots);
  context.stroke();
}
