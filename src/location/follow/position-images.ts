/**
 * The pictures of the user's position, drawn on a canvas. They are turned there, too: a heading that the renderer knew of
 * would make its worker lay out the position's tile anew, and fetch and return the pictures, many times a second.
 */
import { moduleState } from '../../core/module-state';
import type { MapView } from '../../map/map-view';

type Draw = (canvas: CanvasRenderingContext2D, size: number) => void;

const fillDisc: Draw = (canvas, size) => {
  canvas.beginPath();
  canvas.arc(size / 2, size / 2, 20, 0, 2 * Math.PI);
  canvas.fillStyle = '#00FFFF';
  canvas.fill();
  canvas.lineWidth = 4;
  canvas.strokeStyle = 'black';
  canvas.stroke();
};

type PositionPicture = { size: number; draw: Draw };

/** Each points up, and keeps within a circle as wide as the canvas. */
const images: Record<string, PositionPicture> = {
  'quarl-gps-cone': {
    size: 200,
    draw(canvas, size) {
      const [middle, radius, up, side] = [size / 2, 96, -Math.PI / 2, (40 * Math.PI) / 180];
      const light = canvas.createRadialGradient(middle, middle, 0, middle, middle, radius);
      for (const [stop, opacity] of [
        [0, 0.85],
        [0.35, 0.45],
        [0.7, 0.16],
        [1, 0],
      ]) {
        light.addColorStop(stop, `rgb(56 189 248 / ${opacity})`);
      }
      canvas.moveTo(middle, middle);
      canvas.arc(middle, middle, radius, up - side, up + side);
      canvas.closePath();
      canvas.fillStyle = light;
      canvas.fill();
    },
  },
  'quarl-gps-arrow': {
    size: 96,
    draw(canvas) {
      const [tip, ...others] = [
        [48, 8],
        [70, 86],
        [48, 76],
        [26, 86],
      ];
      canvas.moveTo(tip[0], tip[1]);
      for (const [x, y] of others) canvas.lineTo(x, y);
      canvas.closePath();
      canvas.fillStyle = '#43B2DF';
      canvas.fill();
      canvas.lineWidth = 4;
      canvas.lineJoin = 'round';
      canvas.strokeStyle = 'rgb(255 255 255 / 0.9)';
      canvas.stroke();
    },
  },
  'quarl-gps-disc': { size: 96, draw: fillDisc },
  'quarl-gps-disc-bar': {
    size: 96,
    draw(canvas, size) {
      fillDisc(canvas, size);
      canvas.clip();
      canvas.fillStyle = 'black';
      canvas.fillRect(size / 2 - 3.5, 0, 7, size);
    },
  },
};

type PositionImage = { canvas: CanvasRenderingContext2D | null; heading: number | null };

const state = moduleState(() => ({ drawn: new Map<string, PositionImage>() }));

/** Gives the map the picture, turned to the heading. False when the device can't draw it: what needs it is left out. */
export function showPositionImage(map: MapView, id: string, heading: number): boolean {
  const image = state.drawn.get(id) ?? { canvas: makeCanvas(), heading: null };
  state.drawn.set(id, image);
  if (!image.canvas) return false;
  const isShown = map.hasImage(id); // a new style has none
  if (isShown && image.heading === heading) return true;
  image.heading = heading;
  const picture = drawTurned(image.canvas, images[id], heading);
  if (isShown) {
    map.updateImage(id, picture);
    map.triggerRepaint();
  } else map.addImage(id, picture, { pixelRatio: 2 });
  return true;
}

const makeCanvas = () => document.createElement('canvas').getContext('2d', { willReadFrequently: true });

function drawTurned(canvas: CanvasRenderingContext2D, { size, draw }: PositionPicture, heading: number): ImageData {
  Object.assign(canvas.canvas, { width: size, height: size }); // also clears it
  canvas.translate(size / 2, size / 2);
  canvas.rotate((heading * Math.PI) / 180);
  canvas.translate(-size / 2, -size / 2);
  draw(canvas, size);
  return canvas.getImageData(0, 0, size, size);
}
