import { expect, test, vi } from 'vitest';
import { readPixels } from './picture-pixels';

test.each(['new', 'old'])('in a browser that is %s, the colours of a picture are in the same order', async (age) => {
  const canvas = new OffscreenCanvas(1, 1);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.fillStyle = 'rgb(10, 20, 30)';
  context.fillRect(0, 0, 1, 1);
  const picture = await (await canvas.convertToBlob()).arrayBuffer();
  const { copyTo } = VideoFrame.prototype;
  if (age === 'old') {
    vi.spyOn(VideoFrame.prototype, 'copyTo').mockImplementation(function (this: VideoFrame, target) {
      return copyTo.call(this, target, { format: 'BGRA' }); // whatever was asked for
    });
  }
  expect([...(await readPixels(picture)).data]).toEqual([10, 20, 30, 255]);
});
