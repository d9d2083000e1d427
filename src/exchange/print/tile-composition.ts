/**
 * The map of a sheet on a device that can't create another renderer: a basemap made of pictures is put together tile by
 * tile, with the overlays that are pictures or shapes.
 */
import type { Feature, Position } from 'geojson';
import { translateText } from '../../core/i18n/translation';
import { settings } from '../../core/settings/settings';
import { baseLayers, currentBaseKey } from '../../map/basemaps/layer-catalogue';
import type { GeoJsonOverlay, TileLayer } from '../../map/basemaps/layer-objects';
import { activeOverlays } from '../../map/overlays/active-overlays';
import { expandSubdomains, overlayTileTemplate } from '../../map/overlays/overlay-drawing';
import { drawItem } from '../../objects/layers/item-features';
import type { MapImage } from './map-on-page';
import { mercatorProjector, type Project, worldSize } from './mercator';
import {
  awaitPrintTiles,
  decodeTile,
  fetchPrintTile,
  hasGivenUpTiles,
  isWebTemplate,
  lateTilesNote,
  type PrintTiles,
} from './print-tiles';
import { createRaster, drawingBufferError, isBlankImage } from './raster';
import { place, type Sheet, trace } from './sheet-drawing';
import type { SheetGeometry } from './sheet-geometry';
import { drawSymbol, isDrawnOnSheet, shownItems } from './sheet-items';

/** For all tiles together, which come one after another. */
const patience = 60_000; // ms

/** Undefined for what isn't made of pictures from the web. */
function tilesOf(layer: TileLayer): PrintTiles | undefined {
  // The `{-y}` has to be looked for in the original template, because the next line replaces it.
  // From then on only `isTms` tells that rows count from the south.
  const template = overlayTileTemplate(layer);
  const templates = expandSubdomains(template.replace('{-y}', '{y}'));
  return templates.every(isWebTemplate) ? { templates, isTms: template.includes('{-y}') } : undefined;
}

/**
 * Draws from the bottom up on one canvas: basemap, picture overlays, shape overlays, then the
 * remaining items. It throws when there is no basemap or the basemap has no web tiles, but an
 * overlay that can't be drawn only adds a warning.
 */
export async function composeRasterMap(geometry: SheetGeometry, width: number, height: number): Promise<MapImage> {
  const base = baseLayers.get(currentBaseKey());
  if (!base || !tilesOf(base)) throw drawingBufferError();
  const pen = createRaster(width, height);
  const project = mercatorProjector(geometry.center, geometry.zoom, width, height);
  awaitPrintTiles(patience);
  await drawTiles(pen, geometry, base);
  // Measured before anything else is drawn, since a single overlay would make an empty basemap
  // look filled.
  const blank = isBlankImage(pen.canvas);
  const overlays = activeOverlays().map(([, layer]) => layer);
  const shapes = overlays.filter((layer): layer is GeoJsonOverlay => '_isGeoJsonOverlay' in layer);
  // An overlay that is neither a shape layer nor made of web tiles ends up in neither list. The
  // sum of both lists then falls short of `overlays.length`, which is how the missing layer is
  // noticed below.
  const pictures = overlays.filter(
    (layer): layer is TileLayer => !('_isGeoJsonOverlay' in layer) && Boolean(tilesOf(layer)),
  );
  // Each layer is awaited before the next begins, so pictures keep their stacking order. Shapes
  // come after all pictures, whatever their place among the active overlays.
  for (const layer of pictures) await drawTiles(pen, geometry, layer);
  for (const layer of shapes) drawShapes(pen, project, layer);
  drawOtherItems({ pen, geometry, project, area: { x: 0, y: 0, w: width, h: height } });
  const isLate = hasGivenUpTiles();
  // Style tweaks aren't applied to tiles here, so even one of them makes the map count as
  // incomplete.
  const isWhole = shapes.length + pictures.length === overlays.length && settings.styleTweaks.length === 0;
  const warnings: string[] = [];
  if (isLate) warnings.push(lateTilesNote());
  if (!isWhole) {
    warnings.push(translateText('This device could not print all of the map: layers or details are missing.'));
  }
  // When tiles came too late, the map isn't reported as blank, because the warning about late
  // tiles already explains the gaps.
  return { img: pen.canvas, project, blank: blank && !isLate, warnings };
}

async function drawTiles(pen: CanvasRenderingContext2D, geometry: SheetGeometry, layer: TileLayer): Promise<void> {
  const tiles = tilesOf(layer);
  if (!tiles) return;
  const { width, height } = pen.canvas;
  const { maxNativeZoom, maxZoom } = layer.options;
  // Tiles exist for whole zoom levels only, and only up to the layer's own limit. At zoom 17.4
  // with a `maxNativeZoom` of 16, level 16 is fetched, and `size` becomes worldSize(17.4) / 65536,
  // so the tiles are drawn enlarged.
  const zoom = Math.max(0, Math.min(Math.round(geometry.zoom), maxNativeZoom ?? maxZoom ?? 22));
  const count = 2 ** zoom;
  const size = worldSize(geometry.zoom) / count;
  // Web Mercator's square world ends at this latitude, so this is the pixel of the top left corner
  // of tile 0/0. Both values are negative when the sheet begins inside the world.
  const [west, north] = mercatorProjector(geometry.center, geometry.zoom, width, height)(-180, 85.0511287798066);
  pen.globalAlpha = Math.max(0, Math.min(1, layer.getOpacity()));
  // Starts at the first row that reaches the sheet: with `north` at −700 and a size of 256 that is
  // row 2. Rows stop at the world's edges, while columns may run past them because the world
  // repeats sideways.
  for (let row = Math.max(0, Math.floor(-north / size)); row < count && north + row * size < height; row++) {
    for (let column = Math.floor(-west / size); west + column * size < width; column++) {
      // The remainder of a negative number is negative in JavaScript, hence the second step:
      // column −1 of 4 becomes 3.
      const wrapped = ((column % count) + count) % count;
      try {
        const tile = await decodeTile(new Blob([await fetchPrintTile(tiles, zoom, wrapped, row)]));
        // On whole pixels, or the seams between tiles would show
        const [left, top] = [Math.round(west + column * size), Math.round(north + row * size)];
        // The far edges are rounded from the next tile's start, so neighbours share an edge
        // exactly. With `west` at 0 and a size of 256.4, column 0 covers 0 to 256 and column 1
        // covers 256 to 513.
        const [right, bottom] = [Math.round(west + (column + 1) * size), Math.round(north + (row + 1) * size)];
        pen.drawImage(tile, left, top, right - left, bottom - top);
        tile.close();
      } catch (error) {
        // A tile that fails leaves a gap, and the loop goes on with the next one.
        console.warn('[print] tile', zoom, wrapped, row, error);
      }
    }
  }
  // The pen is shared, so the layer's opacity must not carry over to what is drawn next.
  pen.globalAlpha = 1;
}

/** The items that are drawn with the map elsewhere, such as waypoints and sectors. */
function drawOtherItems(sheet: Sheet): void {
  const project: Project = (lng, lat) => place(sheet, { lat, lng });
  for (const item of shownItems()) {
    if (isDrawnOnSheet(item)) continue;
    for (const feature of drawItem(item)?.features ?? []) {
      if (feature.geometry.type === 'Point' && item.latlng) drawSymbol(sheet, item, item.latlng);
      else drawFeature(sheet.pen, project, feature, 1);
    }
  }
}

function drawShapes(pen: CanvasRenderingContext2D, project: Project, layer: GeoJsonOverlay): void {
  for (const feature of layer._geoJson?.features ?? []) drawFeature(pen, project, feature, layer.getOpacity());
}

function drawFeature(pen: CanvasRenderingContext2D, project: Project, feature: Feature, opacity: number): void {
  const { geometry, properties } = feature;
  const lineColor = properties?.stroke ?? properties?.color ?? '#ef4444';
  const toPixels = (line: Position[]) => line.map(([lng, lat]) => project(lng, lat));
  // All rings go into one path, and the even-odd rule leaves inner rings open as holes, whichever
  // way they wind. Each part of a multipolygon gets a path of its own, so overlapping parts don't
  // cut holes into each other.
  const drawArea = (rings: Position[][]): void => {
    const path = new Path2D();
    for (const ring of rings) {
      for (const [index, [x, y]] of toPixels(ring).entries()) index === 0 ? path.moveTo(x, y) : path.lineTo(x, y);
      path.closePath();
    }
    // The fill has a quarter of the outline's strength, so the map shows through: an opacity of
    // 0.8 gives 0.2 inside and 0.8 on the edge.
    pen.globalAlpha = opacity * 0.25;
    pen.fill(path, 'evenodd');
    pen.globalAlpha = opacity;
    pen.stroke(path);
  };
  const drawLine = (line: Position[]): void => {
    trace(pen, toPixels(line));
    pen.stroke();
  };
  pen.save();
  Object.assign(pen, {
    strokeStyle: lineColor,
    fillStyle: properties?.fillColor ?? lineColor,
    lineWidth: 2,
    globalAlpha: opacity,
  });
  if (geometry.type === 'Polygon') drawArea(geometry.coordinates);
  else if (geometry.type === 'MultiPolygon') geometry.coordinates.forEach(drawArea);
  else if (geometry.type === 'LineString') drawLine(geometry.coordinates);
  else if (geometry.type === 'MultiLineString') geometry.coordinates.forEach(drawLine);
  pen.restore();
}
