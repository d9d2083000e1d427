/** Draws the pictures of the basemaps and overlays into public/icons/layers. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { openDrawingPage, root } from './drawing-page.mjs';

const page = await openDrawingPage();
/**
 * This function runs inside the browser, so it cannot reach the variables of this script, and its
 * result must be plain data. Its imports are answered by the route of the drawing page.
 */
const pictures = await page.evaluate(async () => {
  const { canvasSize, paintMap } = await import('/tools/icons/thumbnails/map-painter.mjs');
  const groups = ['street-maps', 'topographic-maps', 'imagery-maps', 'sea-maps', 'overlay-maps'];
  const modules = await Promise.all(groups.map((group) => import(`/tools/icons/thumbnails/${group}.mjs`)));
  // Every export of a group module is taken as a table from picture name to style, so such a
  // module must export nothing else.
  const styles = modules.flatMap((module) => Object.values(module)).flatMap((maps) => Object.entries(maps));
  return styles.map(([name, style]) => {
    // The map is painted at twice the final side and then reduced, which smooths fine lines.
    const canvas = Object.assign(document.createElement('canvas'), { width: canvasSize, height: canvasSize });
    paintMap(canvas.getContext('2d'), style);
    const small = Object.assign(document.createElement('canvas'), { width: 128, height: 128 });
    const context = small.getContext('2d');
    context.imageSmoothingQuality = 'high';
    context.drawImage(canvas, 0, 0, 128, 128);
    // Cuts off the data URL's prefix and keeps the base64 text that is decoded on writing.
    return [name, small.toDataURL('image/webp', 0.82).split(',')[1]];
  });
});
await page.context().browser().close();

for (const [name, picture] of pictures) {
  const file = `${root}/public/icons/layers/${name}.webp`;
  // A name such as `base/satellite` holds a folder, hence a folder check for each picture.
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, picture, 'base64');
}
