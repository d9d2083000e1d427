/** Draws the images of point items that aren't files: point symbols, photo pins and the pin in place of a missing one. */
import { defaultObjectColor } from '../store/item-colors';

const width = 72;
const height = 88;
/** Pixels for each unit of the drawings. */
export const pinPixelRatio = 2;

const halo = 'rgba(255,255,255,0.92)';
const outline = '#1f2937';
const centre = { x: 36, y: 44 };

function makeCanvas(scale: number): CanvasRenderingContext2D {
  const element = Object.assign(document.createElement('canvas'), { width: width * scale, height: height * scale });
  const canvas = element.getContext('2d', { willReadFrequently: true });
  if (!canvas) throw new Error('The browser gives no canvas to draw pins on');
  canvas.imageSmoothingQuality = 'high';
  return canvas;
}

function draw(paint: (canvas: CanvasRenderingContext2D) => void): ImageData {
  const canvas = makeCanvas(pinPixelRatio);
  canvas.scale(pinPixelRatio, pinPixelRatio);
  canvas.lineCap = 'round';
  canvas.lineJoin = 'round';
  canvas.save();
  paint(canvas);
  canvas.restore();
  smoothForScreen(canvas);
  return canvas.getImageData(0, 0, canvas.canvas.width, canvas.canvas.height);
}

/**
 * The map shows pins at about a third of their size, and takes single pixels where it shrinks an image by more than
 * half. Details that the screen can't show are blended here, or they would flicker and look ragged.
 */
function smoothForScreen(canvas: CanvasRenderingContext2D): void {
  const scale = (2 / 3) * devicePixelRatio;
  if (scale >= pinPixelRatio) return;
  const small = makeCanvas(scale);
  small.drawImage(canvas.canvas, 0, 0, small.canvas.width, small.canvas.height);
  canvas.clearRect(0, 0, width, height);
  canvas.drawImage(small.canvas, 0, 0, width, height);
}

export const drawPinPicture = (image: CanvasImageSource): ImageData =>
  draw((canvas) => canvas.drawImage(image, 0, 0, width, height));

// Point symbols

type Line = [x: number, y: number][];
type Pen = {
  disc(radius: number, color: string): void;
  ring(radius: number, lineWidth: number, color: string): void;
  line(points: Line, lineWidth: number, color: string): void;
  endShadow(): void;
};

function makePen(canvas: CanvasRenderingContext2D): Pen {
  const circle = (radius: number): void => {
    canvas.beginPath();
    canvas.arc(centre.x, centre.y, radius, 0, 2 * Math.PI);
  };
  const stroke = (lineWidth: number, color: string): void => {
    canvas.lineWidth = lineWidth;
    canvas.strokeStyle = color;
    canvas.stroke();
  };
  return {
    disc(radius, color) {
      circle(radius);
      canvas.fillStyle = color;
      canvas.fill();
    },
    ring(radius, lineWidth, color) {
      circle(radius);
      stroke(lineWidth, color);
    },
    line(points, lineWidth, color) {
      canvas.beginPath();
      for (const [x, y] of points) canvas.lineTo(x, y);
      stroke(lineWidth, color);
    },
    endShadow() {
      canvas.shadowColor = 'transparent';
    },
  };
}

const crosshairArms: Line[] = [
  [0, -1],
  [0, 1],
  [-1, 0],
  [1, 0],
].map(([x, y]) => [
  [centre.x + 7 * x, centre.y + 7 * y],
  [centre.x + 20 * x, centre.y + 20 * y],
]);

const arrowLines: Line[] = [
  [
    [36, 59],
    [36, 29],
  ],
  [
    [25, 40],
    [36, 28],
    [47, 40],
  ],
];

function drawArrow(pen: Pen, color: string, lineWidth: number): void {
  for (const line of arrowLines) pen.line(line, lineWidth + 3.5, halo);
  for (const line of arrowLines) pen.line(line, lineWidth, color);
}

const symbolDrawings = new Map<string, (pen: Pen, color: string) => void>([
  [
    'pt_dot',
    (pen, color) => {
      pen.disc(15, halo);
      pen.disc(12.5, color);
      pen.endShadow();
      pen.ring(12.5, 1.4, 'rgba(2,6,23,0.55)');
    },
  ],
  [
    'pt_ring',
    (pen, color) => {
      pen.ring(13, 8, halo);
      pen.ring(13, 5, color);
    },
  ],
  [
    'pt_ring_dot',
    (pen, color) => {
      pen.ring(13, 8, halo);
      pen.ring(13, 4.5, color);
      pen.endShadow();
      pen.disc(6, halo);
      pen.disc(4.5, color);
    },
  ],
  [
    'pt_crosshair',
    (pen, color) => {
      pen.ring(12, 6, halo);
      pen.ring(12, 3.2, color);
      pen.endShadow();
      for (const arm of crosshairArms) {
        pen.line(arm, 5.5, halo);
        pen.line(arm, 3, color);
      }
    },
  ],
  [
    'pt_target',
    (pen, color) => {
      pen.ring(15, 5.5, halo);
      pen.ring(15, 3, color);
      pen.ring(8.5, 5.5, halo);
      pen.ring(8.5, 3, color);
      pen.endShadow();
      pen.disc(4, halo);
      pen.disc(2.6, color);
    },
  ],
  ['pt_arrow_thin', (pen, color) => drawArrow(pen, color, 4.5)],
  ['pt_arrow', (pen, color) => drawArrow(pen, color, 7)],
  ['pt_arrow_bold', (pen, color) => drawArrow(pen, color, 9.5)],
]);

export const drawPointSymbol = (symbol: string, color: string): ImageData =>
  draw((canvas) => {
    canvas.shadowColor = 'rgba(2,6,23,0.35)';
    canvas.shadowBlur = 5;
    canvas.shadowOffsetY = 1.5;
    const pen = makePen(canvas);
    const paint = symbolDrawings.get(symbol) ?? (() => pen.disc(12.5, color));
    paint(pen, color);
  });

// Teardrops

function drawTeardrop(canvas: CanvasRenderingContext2D, color: string): void {
  canvas.fillStyle = color;
  canvas.strokeStyle = outline;
  canvas.lineWidth = 2.8;
  const drop = new Path2D('M36 84C36 84 7 57 7 34C7 17 19 4 36 4C53 4 65 17 65 34C65 57 36 84 36 84Z');
  canvas.fill(drop);
  canvas.stroke(drop);
}

/** Stands in for a picture that can't be loaded. */
export const drawFallbackPin = (): ImageData =>
  draw((canvas) => {
    drawTeardrop(canvas, defaultObjectColor);
    canvas.fillStyle = '#fff';
    canvas.beginPath();
    canvas.arc(36, 34, 9, 0, 2 * Math.PI);
    canvas.fill();
  });

export const drawPhotoPin = (photo: HTMLImageElement, color: string): ImageData =>
  draw((canvas) => {
    drawTeardrop(canvas, color);
    const side = Math.min(photo.naturalWidth, photo.naturalHeight);
    const [left, top] = [(photo.naturalWidth - side) / 2, (photo.naturalHeight - side) / 2];
    const frame = new Path2D();
    frame.arc(36, 33, 24, 0, 2 * Math.PI);
    canvas.save();
    canvas.clip(frame);
    canvas.drawImage(photo, left, top, side, side, 12, 9, 48, 48);
    canvas.restore();
    canvas.strokeStyle = '#fff';
    canvas.lineWidth = 2.2;
    canvas.stroke(frame);
  });
