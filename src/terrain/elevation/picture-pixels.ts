/** The colours of a picture that stand for numbers: nothing may correct them. */

/** Four bytes a pixel, row by row from the top. */
export type PicturePixels = { width: number; height: number; data: Uint8ClampedArray };

/** Fails when the bytes are no picture. Runs in workers too. */
export const readPixels = (picture: ArrayBuffer): Promise<PicturePixels> =>
  decodePixels(picture).catch(() => drawPixels(picture));

/** Twice as fast as a canvas, and exact where the browser adds noise to canvases against tracking. Not every browser has it. */
async function decodePixels(picture: ArrayBuffer): Promise<PicturePixels> {
  const isPng = new Uint8Array(picture)[0] === 0x89;
  const type = isPng ? 'image/png' : 'image/webp';
  const decoder = new ImageDecoder({ type, data: picture, colorSpaceConversion: 'none' });
  try {
    const { image } = await decoder.decode();
    const { displayWidth: width, displayHeight: height } = image;
    const data = new Uint8ClampedArray(width * height * 4);
    let isAsked = false;
    const options = {
      get format() {
        isAsked = true;
        return 'RGBA' as const;
      },
    };
    await image.copyTo(data, options).finally(() => image.close());
    // Older browsers would give blue for red, and with it wrong heights.
    if (!isAsked) throw new Error('this browser copies colours in its own order');
    return { width, height, data };
  } finally {
    decoder.close();
  }
}

async function drawPixels(picture: ArrayBuffer): Promise<PicturePixels> {
  const image = await createImageBitmap(new Blob([picture]), {
    colorSpaceConversion: 'none',
    premultiplyAlpha: 'none',
  });
  const { width, height } = image;
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('no canvas to read a picture with');
  context.drawImage(image, 0, 0);
  image.close();
  return { width, height, data: context.getImageData(0, 0, width, height).data };
}
