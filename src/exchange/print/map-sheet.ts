/** One sheet of paper with the map, its grid and its furniture. */

import type { LatLng } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { mapCredits } from '../../map/readouts/map-credits';
import { renderMapImage } from './map-image';
import { drawInsideMap, type MapGaps, placeMapImage } from './map-on-page';
import { type PrintSettings, paperSizes, scaleDenominator } from './print-settings';
import { createPage } from './raster';
import { drawCredits } from './sheet-credits';
import { loadSheetFont, mm, neatlineGap, type Sheet } from './sheet-drawing';
import { drawTitleBlock } from './sheet-furniture';
import { effectiveDpi, measureSheet, type SheetGeometry, sheetMargin, titleBlockHeight } from './sheet-geometry';
import { drawEdgeTicks, drawGrid } from './sheet-grid';
import { drawLegend, drawSheetItems, shownNames } from './sheet-items';

const zoomLimits = { least: 0, most: 22 };

/**
 * Lengths are inches. The map gets what the margins on all sides and the title block leave of the
 * paper, after its sides are swapped for landscape.
 */
export function sheetGeometry(choices: PrintSettings, view: { center: LatLng; zoom: number }): SheetGeometry {
  const [short, long] = paperSizes[choices.paper];
  const [width, height] = choices.orient === 'landscape' ? [long, short] : [short, long];
  const layout = {
    paper: [width, height],
    map: [width - 2 * sheetMargin, height - 2 * sheetMargin - titleBlockHeight],
    dpi: effectiveDpi(width, height, choices.dpi, matchMedia('(pointer: coarse)').matches),
    center: view.center,
  } as const;
  // Without a fixed scale, the zoom of the view decides how much ground the sheet shows.
  return measureSheet(layout, scaleDenominator(choices) ?? { viewZoom: view.zoom });
}

export async function renderMapSheet(
  geometry: SheetGeometry,
  choices: PrintSettings,
): Promise<MapGaps & { page: HTMLCanvasElement }> {
  // Checked before anything is loaded or drawn. Both limits themselves are still allowed.
  if (geometry.zoom > zoomLimits.most || geometry.zoom < zoomLimits.least) {
    throw new Error(translateText('Scale is out of range for this area — pick a smaller scale.'));
  }
  const { paperW, paperH, dpi, mapW_px: w, mapH_px: h } = geometry;
  const credits = mapCredits().names.join(' · ');
  // A canvas doesn't wait for a font but writes in a substitute, so loading comes before any text
  // is drawn.
  await loadSheetFont([choices.title, choices.preparedBy, credits, ...shownNames()]);
  const image = await renderMapImage(geometry, w, h);
  const pen = createPage(Math.round(paperW * dpi), Math.round(paperH * dpi));
  const margin = Math.round(sheetMargin * dpi);
  // This releases the picture's canvas: afterwards only `blank` and `warnings` of `image` may be
  // used.
  const sheet = placeMapImage(pen, image, geometry, { x: margin, y: margin, w, h });
  // Clipped to the map's area. Later drawings cover earlier ones, so items lie on the grid and the
  // legend on both.
  drawInsideMap(sheet, () => {
    drawGrid(sheet, choices.grid, choices.gridColor);
    drawSheetItems(sheet);
    if (choices.legend) drawLegend(sheet);
  });
  // Drawn after the map so that nothing covers them: a thick line on its edge and a thin one
  // around it.
  drawNeatline(sheet, 0, 0.45);
  drawNeatline(sheet, neatlineGap, 0.2);
  if (choices.ticks) drawEdgeTicks(sheet, choices.grid);
  drawCredits(sheet, credits, { top: margin + h + mm(sheet, neatlineGap), width: w, height: margin });
  drawTitleBlock(sheet, choices);
  return { page: pen.canvas, blank: image.blank, warnings: image.warnings };
}

/** Sizes are millimetres. */
function drawNeatline(sheet: Sheet, distance: number, width: number): void {
  const { pen, area } = sheet;
  const toPixels = (length: number): number => Math.round(mm(sheet, length));
  // Added on each side, hence twice in width and height below.
  const gap = toPixels(distance);
  // At least one pixel, because a canvas ignores a line width of 0 and would keep the previous
  // one. At 60 dpi, 0.2 mm is 0.47 pixels and would round to 0.
  Object.assign(pen, { strokeStyle: '#111', lineWidth: Math.max(1, toPixels(width)) });
  pen.strokeRect(area.x - gap, area.y - gap, area.w + 2 * gap, area.h + 2 * gap);
}
