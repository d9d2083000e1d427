/** The wind in the signs of weather charts: a staff towards where it comes from, with feathers for its speed. */

/** Slower wind counts as calm. In knots. */
const calmBelow = 3;

type BarbParts = {
  calm: boolean;
  /** For 50, 10 and 5 knots each. */
  pennants: number;
  fulls: number;
  halves: number;
  /** The speed in steps of 5 knots. */
  rounded: number;
};

export function decomposeWindSpeed(knots: number): BarbParts {
  if (!(knots >= calmBelow && knots < Infinity)) return { calm: true, pennants: 0, fulls: 0, halves: 0, rounded: 0 };
  const rounded = Math.max(5, 5 * Math.round(knots / 5));
  return {
    calm: false,
    pennants: Math.floor(rounded / 50),
    fulls: Math.floor((rounded % 50) / 10),
    halves: (rounded % 10) / 5,
    rounded,
  };
}

const colorSteps: [below: number, color: string][] = [
  [calmBelow, '#94a3b8'],
  [12, '#38bdf8'],
  [22, '#4ade80'],
  [34, '#facc15'],
  [48, '#fb923c'],
  [Infinity, '#ef4444'],
];
export const windSpeedColour = (knots: number): string => colorSteps.find(([below]) => knots < below)?.[1] ?? '#94a3b8';

const size = 44;
const middle = size / 2;
const spacing = 4.5;

/** Undefined where the browser has no canvas to draw on. */
export function paintWindBarb(speed: number, isCalm: boolean, color: string, scale = 2): ImageData | undefined {
  const canvas = Object.assign(document.createElement('canvas'), { width: size * scale, height: size * scale });
  const pen = canvas.getContext('2d');
  if (!pen) return undefined;
  pen.scale(scale, scale);
  Object.assign(pen, { strokeStyle: color, fillStyle: color, lineWidth: 2, lineCap: 'round' });
  Object.assign(pen, { shadowColor: '#000', shadowBlur: 1.5 * scale }); // stands out on light maps too
  if (isCalm) {
    pen.beginPath();
    pen.arc(middle, middle, 4.5, 0, 2 * Math.PI);
    pen.stroke();
  } else {
    drawFeathers(pen, decomposeWindSpeed(speed));
  }
  return pen.getImageData(0, 0, canvas.width, canvas.height);
}

/** From the outer end of the staff inwards. The staff points north. */
function drawFeathers(pen: CanvasRenderingContext2D, { pennants, fulls, halves }: BarbParts): void {
  const line = (fromY: number, x: number, y: number): void => {
    pen.beginPath();
    pen.moveTo(middle, fromY);
    pen.lineTo(x, y);
    pen.stroke();
  };
  let y = 6;
  line(middle, middle, y);
  for (let count = 0; count < pennants; count++) {
    pen.beginPath();
    pen.moveTo(middle, y);
    pen.lineTo(11, y + 4.05);
    pen.lineTo(middle, y + 8.1);
    pen.fill();
    y += 9.45;
  }
  if (pennants > 0) y += 2;
  for (let count = 0; count < fulls; count++) {
    line(y, 11, y - 3);
    y += spacing;
  }
  if (halves > 0) line(y, 15.95, y - 1.7);
}
