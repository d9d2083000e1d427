/** The pictures of the user's position, drawn on a canvas. */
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

/** Each points up. */
const images: Record<string, { size: number; draw: Draw }> = {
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

/** False when the device can't draw it: what needs it is left out. */
export function ensurePositionImage(map: MapView, id: string): boolean {
  if (map.hasImage(id)) return true;
  const { size, draw } = images[id];
  const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size }).getContext('2d');
  if (!canvas) return false;
  draw(canvas, size);
  map.addImage(id, canvas.getImageData(0, 0, size, size), { pixelRatio: 2 });
  return true;
}
