/** Aircraft seen from above, nose up. The map tints and turns them. */

type Shape = 'jet' | 'plane' | 'helicopter' | 'drone';

const names: Record<Shape, string> = {
  jet: 'flight aircraft airplane local_airport jet',
  plane: 'plane light_aircraft prop',
  helicopter: 'helicopter rotorcraft',
  drone: 'drone uav uas quadcopter',
};

const shapes = new Map(
  Object.entries(names).flatMap(([shape, list]) => list.split(' ').map((name) => [name, shape as Shape])),
);

/** Undefined for a name that names no aircraft. */
export const aircraftShapeOf = (icon: string): Shape | undefined => shapes.get(icon.toLowerCase());

/** The Material Design glyph "flight", on a grid of 24. */
const jetOutline =
  'M21 16v-2l-8-5V3.5c0-.83-.67-1.5-1.5-1.5S10 2.67 10 3.5V9l-8 5v2l8-2.5V19l-2 1.5V22l3.5-1 3.5 1v-1.5L13 19v-5.5l8 2.5z';

type Context = OffscreenCanvasRenderingContext2D;

function fillEllipse(context: Context, x: number, y: number, across: number, along: number): void {
  context.beginPath();
  context.ellipse(x, y, across, along, 0, 0, 2 * Math.PI);
  context.fill();
}

function strokeLine(context: Context, fromX: number, fromY: number, toX: number, toY: number): void {
  context.beginPath();
  context.moveTo(fromX, fromY);
  context.lineTo(toX, toY);
  context.stroke();
}

/** Each draws into a square: the jet into one of 24, the drone of 1, the others of 32. */
const painters: Record<Shape, { side: number; paint(context: Context): void }> = {
  jet: {
    side: 24,
    paint(context) {
      context.translate(0.5, 0); // the glyph is off its middle
      context.fill(new Path2D(jetOutline));
    },
  },
  plane: {
    side: 32,
    paint(context) {
      fillEllipse(context, 16, 16, 2.2, 12.5);
      context.fillRect(2, 10, 28, 4.2);
      context.fillRect(9.5, 25, 13, 3);
      context.fillRect(12, 2.2, 8, 1.4);
    },
  },
  helicopter: {
    side: 32,
    paint(context) {
      fillEllipse(context, 16, 13, 4.6, 6.8);
      context.fillRect(15, 18, 2, 11);
      context.fillRect(12, 27.5, 8, 1.8);
      context.lineWidth = 1.8;
      strokeLine(context, 4, 1.5, 28, 24.5);
      strokeLine(context, 28, 1.5, 4, 24.5);
    },
  },
  drone: { side: 1, paint: paintDroneIcon },
};

function paintDroneIcon(context: Context): void {
  context.translate(0.5, 0.5);
  for (const x of [-0.3, 0.3]) {
    for (const y of [-0.3, 0.3]) {
      context.lineWidth = 0.08;
      strokeLine(context, 0, 0, x, y);
      context.lineWidth = 0.06;
      context.beginPath();
      context.arc(x, y, 0.15, 0, 2 * Math.PI);
      context.stroke();
    }
  }
  context.fill(new Path2D('M0-.16L.11.1H-.11z'));
}

/** `size` is in pixels. Undefined when the name names no aircraft, or the browser can't draw. */
export function paintAircraftIcon(icon: string, size = 64): ImageData | undefined {
  const shape = aircraftShapeOf(icon);
  const context = shape && globalThis.OffscreenCanvas && new OffscreenCanvas(size, size).getContext('2d');
  if (!context) return undefined;
  const { side, paint } = painters[shape];
  context.lineCap = 'round';
  context.scale(size / side, size / side);
  paint(context);
  return context.getImageData(0, 0, size, size);
}
