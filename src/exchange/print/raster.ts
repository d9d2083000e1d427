/** Canvases of sheets. One that is too large for the device is blank and gives no data: that must never become a page. */
import { translateText } from '../../core/i18n/translation';
import type { PdfPage } from './pdf';

export const drawingBufferError = (): Error =>
  new Error(
    translateText(
      'This device couldn’t create the drawing buffer for this sheet — try a lower DPI or a smaller paper size.',
    ),
  );

export function createRaster(width: number, height: number): CanvasRenderingContext2D {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const pen = canvas.getContext('2d');
  if (!pen) throw drawingBufferError();
  pen.imageSmoothingQuality = 'high';
  return pen;
}

/** A raster that is white, as paper is. */
export function createPage(width: number, height: number): CanvasRenderingContext2D {
  const pen = createRaster(width, height);
  pen.fillStyle = '#fff';
  pen.fillRect(0, 0, width, height);
  return pen;
}

/** Browsers keep the memory of canvases for a while, unless they have no size. */
export const releaseRaster = (canvas: HTMLCanvasElement): void => void Object.assign(canvas, { width: 0, height: 0 });

async function canvasToJpeg(canvas: HTMLCanvasElement, quality: number): Promise<Uint8Array<ArrayBuffer>> {
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', quality));
  if (!blob?.size) throw drawingBufferError();
  return new Uint8Array(await blob.arrayBuffer());
}

/** The finished page in a PDF; its size on paper is in inches. The canvas can't be used any more. */
export async function encodePage(
  canvas: HTMLCanvasElement,
  paper: { width: number; height: number },
  quality: number,
): Promise<PdfPage> {
  const { width: pxW, height: pxH } = canvas;
  const jpeg = await canvasToJpeg(canvas, quality);
  releaseRaster(canvas);
  return { jpeg, pxW, pxH, wPt: paper.width * 72, hPt: paper.height * 72 };
}

const thumbnail = 32;
const leastShare = 0.02;
/** From 0 to 255. Thin lines are pale in so small a picture. */
const leastDifference = 6;

/** Whether next to nothing is drawn: nearly all of the picture has one colour, be it the background, land or nothing. */
export function isBlankImage(image: HTMLCanvasElement): boolean {
  try {
    const pen = createRaster(thumbnail, thumbnail);
    pen.drawImage(image, 0, 0, thumbnail, thumbnail);
    const { data } = pen.getImageData(0, 0, thumbnail, thumbnail);
    const pixels = Array.from({ length: thumbnail ** 2 }, (_, index) => data.subarray(4 * index, 4 * index + 4));
    const counts = new Map<string, number>();
    for (const pixel of pixels) counts.set(String(pixel), (counts.get(String(pixel)) ?? 0) + 1);
    const [[background]] = [...counts].sort(([, a], [, b]) => b - a);
    const empty = background.split(',').map(Number);
    const isDrawn = (pixel: Uint8ClampedArray): boolean =>
      pixel.some((value, part) => Math.abs(value - empty[part]) > leastDifference);
    return pixels.filter(isDrawn).length < leastShare * pixels.length;
  } catch {
    return false; // a picture that can't be read may well show a map
  }
}
