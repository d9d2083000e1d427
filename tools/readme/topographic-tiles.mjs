/** A topographic map of the invented coast of the layer pictures, as map tiles: pictures of the app need no service. */
import { openDrawingPage } from '../icons/drawing-page.mjs';

/** Where the landscape's upper left corner lies, and the size of its unit in degrees of longitude. */
const corner = { latitude: 46.66, longitude: 10.02 };
const unit = 0.00052;

const mercatorY = (latitude) => Math.asinh(Math.tan((latitude * Math.PI) / 180));

/** The part of the landscape on a tile. */
function findView(z, x, y) {
  const span = 360 / 2 ** z / unit;
  const down = ((mercatorY(corner.latitude) - Math.PI * (1 - (2 * y) / 2 ** z)) * 180) / Math.PI;
  return { x: ((x / 2 ** z) * 360 - 180 - corner.longitude) / unit, y: down / unit, span };
}

/** Answers the requests of a browser context for tiles of OpenTopoMap. */
export async function serveTopographicTiles(context) {
  const page = await openDrawingPage();
  const tiles = new Map();
  const draw = (view) =>
    page.evaluate(async (view) => {
      const { canvasSize, paintMap } = await import('/tools/icons/thumbnails/map-painter.mjs');
      const { topographicMap } = await import('/tools/readme/topographic-style.mjs');
      const canvas = Object.assign(document.createElement('canvas'), { width: canvasSize, height: canvasSize });
      paintMap(canvas.getContext('2d'), topographicMap(view));
      return canvas.toDataURL('image/png').split(',')[1];
    }, view);
  await context.route(/tile\.opentopomap\.org/, async (route) => {
    const { pathname } = new URL(route.request().url());
    const [z, x, y] = pathname.match(/\d+/g).map(Number);
    if (!tiles.has(pathname)) tiles.set(pathname, draw(findView(z, x, y)));
    const body = await tiles.get(pathname).catch(() => null); // the picture is taken, and nobody waits any more
    if (!body) return;
    const headers = { 'Access-Control-Allow-Origin': '*' };
    await route.fulfill({ body: Buffer.from(body, 'base64'), contentType: 'image/png', headers }).catch(() => {});
  });
  return () => page.context().browser().close();
}
