/** Makes the picture of a shading tile out of that of an elevation tile. Runs in the worker, and where there is none on the page. */
import { decodeElevationTile } from '../elevation/heights';
import { type Ground, type Shading, shadePixels, shadingTileSize } from './shade-pixels';

/** A PNG. Null when the bytes are no elevation tile. */
export async function shadePicture(
  picture: ArrayBuffer,
  ground: Ground,
  shading: Shading,
): Promise<ArrayBuffer | null> {
  const heights = await decodeElevationTile(picture).catch(() => null);
  if (!heights) return null;
  const canvas = new OffscreenCanvas(shadingTileSize, shadingTileSize);
  const pixels = new ImageData(shadePixels(heights, ground, shading), shadingTileSize);
  canvas.getContext('2d')?.putImageData(pixels, 0, 0);
  return (await canvas.convertToBlob()).arrayBuffer();
}
