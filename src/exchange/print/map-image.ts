/** Draws the map of a sheet by a renderer of its own beside the page, in pieces where the device can't draw it at once. */
import { Map as RendererMap, type StyleSpecification } from 'maplibre-gl';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { currentBaseKey } from '../../map/basemaps/layer-catalogue';
import { installMissingImageResolver } from '../../map/map-hooks';
import { currentMap } from '../../map/map-view';
import { transformMapRequest } from '../../map/renderer/request-transform';
import { archiveIdOf } from '../../map/styles/basemap-style';
import { itemSources } from '../../objects/layers/item-features';
import { whitenBareGround } from './bare-ground';
import { lightenBasemap } from './light-basemap';
import type { MapImage } from './map-on-page';
import { mercatorProjector, tileCentre } from './mercator';
import { watchRelief } from './missing-relief';
import { buildPrintStyle, usualDpi } from './print-style';
import { awaitPrintTiles, hasGivenUpTiles, lateTilesNote } from './print-tiles';
import { createRaster, drawingBufferError, isBlankImage } from './raster';
import type { SheetGeometry } from './sheet-geometry';
import { waitUntilDrawn } from './wait-until-drawn';

type RenderTile = { x: number; y: number; w: number; h: number };

const largestSide = { usual: 4096, least: 1024, withoutContext: 2048 };
/** Names that begin beside a piece reach into it, so that they aren't cut off where pieces meet. */
const pieceMargin = 128;

const state = moduleState(() => ({ largestSide: 0 }));

/** The sides of the largest picture that this device can draw at once, in pixels. */
function maxRenderSize(): number {
  state.largestSide ||= measureLargestSide();
  return state.largestSide;
}

function measureLargestSide(): number {
  const canvas = document.createElement('canvas');
  const gl = canvas.getContext('webgl2') ?? canvas.getContext('webgl');
  if (!gl) return largestSide.withoutContext;
  const limits = [gl.MAX_TEXTURE_SIZE, gl.MAX_RENDERBUFFER_SIZE].map((name) => Number(gl.getParameter(name)));
  gl.getExtension('WEBGL_lose_context')?.loseContext(); // browsers allow few
  return Math.max(largestSide.least, Math.min(largestSide.usual, ...limits.filter((limit) => limit > 0)));
}

/** Pieces that cover a picture, row by row. Their even sides put each one's middle on a whole pixel. */
function tilePlan(width: number, height: number, largest: number): RenderTile[] {
  const [columns, rows] = [width, height].map((side) => Math.max(1, Math.ceil(side / largest)));
  const makeEven = (side: number): number => 2 * Math.ceil(side / 2);
  const [w, h] = [makeEven(Math.ceil(width / columns)), makeEven(Math.ceil(height / rows))];
  return Array.from({ length: rows * columns }, (_, index) => ({
    x: (index % columns) * w,
    y: Math.floor(index / columns) * h,
    w,
    h,
  }));
}

/** Where people write on the sheet, `isWrittenOn` keeps it light. */
export async function renderMapImage(
  geometry: SheetGeometry,
  width: number,
  height: number,
  { isWrittenOn = false, largest = maxRenderSize() } = {},
): Promise<MapImage> {
  const map = currentMap();
  if (!map) throw drawingBufferError();
  const shown = map.getStyle();
  const style = buildPrintStyle(isWrittenOn ? await lightenBasemap(shown) : shown, geometry.dpi);
  const pieces = tilePlan(width, height, largest);
  const renderer = createRenderer(style, geometry, pieces[0], pieces.length > 1 ? pieceMargin : 0, largest);
  if (!renderer) {
    const { composeRasterMap } = await import('./tile-composition');
    return composeRasterMap(geometry, width, height);
  }
  try {
    return await drawPieces(renderer, pieces, geometry, createRaster(width, height));
  } finally {
    const container = renderer.getContainer();
    renderer.remove();
    container.remove();
  }
}

async function drawPieces(
  renderer: RendererMap,
  pieces: RenderTile[],
  { center, zoom }: SheetGeometry,
  pen: CanvasRenderingContext2D,
): Promise<MapImage> {
  const { width, height } = pen.canvas;
  const source = renderer.getCanvas();
  const listMissingRelief = watchRelief(renderer);
  let isBlank = true;
  let isComplete = true;
  let hasGaps = false;
  for (const { x, y, w, h } of pieces) {
    // The piece is cut out of the middle of what the renderer draws.
    const [left, top] = [Math.floor((source.width - w) / 2), Math.floor((source.height - h) / 2)];
    const [middleX, middleY] = [x - left + source.width / 2, y - top + source.height / 2];
    renderer.jumpTo({ center: tileCentre(center, zoom, width, height, middleX, middleY) });
    awaitPrintTiles();
    isComplete = (await waitUntilDrawn(renderer)) && !hasGivenUpTiles() && isComplete;
    const ground = await whitenBareGround(renderer);
    // An overview stands in for tiles of the web that could not be had in time.
    if (isOnline() && ground.includes('overview') && archiveIdOf(currentBaseKey()) === null) isComplete = false;
    hasGaps ||= ground.some((detail) => detail !== 'own');
    pen.drawImage(source, left, top, w, h, x, y, w, h);
    isBlank = isBlank && (!ground.includes('own') || isBasemapBlank(renderer));
  }
  const warnings = listMissingRelief();
  if (!isComplete) warnings.unshift(lateTilesNote());
  else if (hasGaps && !isBlank) warnings.unshift(translateText('The sheet is white where no map tiles are saved.'));
  const project = mercatorProjector(center, zoom, width, height);
  return { img: pen.canvas, project, blank: isBlank && isComplete, warnings };
}

/** The user's items lie on an empty map too. They are back with the next picture. */
function isBasemapBlank(renderer: RendererMap): boolean {
  const items = renderer.getStyle().layers.filter((layer) => 'source' in layer && isItemSource(layer.source));
  const show = (visibility: 'none' | 'visible'): void => {
    for (const { id } of items) renderer.setLayoutProperty(id, 'visibility', visibility, { validate: false });
  };
  show('none');
  renderer.redraw();
  const isBlank = isBlankImage(renderer.getCanvas());
  show('visible');
  return isBlank;
}

const isItemSource = (source: unknown): boolean => (itemSources as readonly unknown[]).includes(source);

/** Null when the device can't create one. */
function createRenderer(
  style: StyleSpecification,
  { center, zoom, dpi }: SheetGeometry,
  piece: RenderTile,
  margin: number,
  largest: number,
): RendererMap | null {
  const pixelRatio = dpi / usualDpi;
  const [width, height] = [piece.w, piece.h].map((side) =>
    Math.ceil(Math.max(side, Math.min(side + 2 * margin, largest - 2)) / pixelRatio),
  );
  const container = document.createElement('div');
  container.inert = true;
  container.style.cssText = `position: fixed; top: 0; left: -99999px; width: ${width}px; height: ${height}px`;
  document.body.append(container);
  try {
    const renderer = new RendererMap({
      container,
      style,
      center,
      zoom: zoom - 1 - Math.log2(pixelRatio), // its tiles are 512 pixels wide
      bearing: 0,
      pitch: 0,
      pixelRatio,
      maxCanvasSize: [largest + 2, largest + 2],
      interactive: false,
      attributionControl: false,
      trackResize: false,
      fadeDuration: 0,
      validateStyle: false,
      refreshExpiredTiles: false,
      // By this the service worker knows that a picture is asked for once, and waits for it.
      transformRequest: (url) => ({ ...transformMapRequest(url), headers: { Accept: '*/*' } }),
      transformConstrain: (point, wanted) => ({ center: point, zoom: wanted ?? 0 }), // a sheet can be larger than the world
      canvasContextAttributes: { antialias: false, preserveDrawingBuffer: true },
    });
    installMissingImageResolver(renderer);
    return renderer;
  } catch (error) {
    console.warn('[print] no off-screen renderer', error);
    container.remove();
    return null;
  }
}
