/** One sheet of paper with the map, its grid and its furniture. */

import type { LatLng } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { type MapImage, renderMapImage } from './map-image';
import { type PrintSettings, paperSizes, scaleDenominator } from './print-settings';
import { createRaster, releaseRaster } from './raster';
import { loadSheetFont, mm, neatlineGap, type Sheet } from './sheet-drawing';
import { drawTitleBlock } from './sheet-furniture';
import { effectiveDpi, measureSheet, type SheetGeometry, sheetMargin, titleBlockHeight } from './sheet-geometry';
import { drawEdgeTicks, drawGrid } from './sheet-grid';
import { drawLegend, drawSheetItems, shownNames } from './sheet-items';

const zoomLimits = { least: 0, most: 22 };

export function sheetGeometry(choices: PrintSettings, view: { center: LatLng; zoom: number }): SheetGeometry {
  const [short, long] = paperSizes[choices.paper];
  const [width, height] = choices.orient === 'landscape' ? [long, short] : [short, long];
  const layout = {
    paper: [width, height],
    map: [width - 2 * sheetMargin, height - 2 * sheetMargin - titleBlockHeight],
    dpi: effectiveDpi(width, height, choices.dpi, matchMedia('(pointer: coarse)').matches),
    center: view.center,
  } as const;
  return measureSheet(layout, scaleDenominator(choices) ?? { viewZoom: view.zoom });
}

export type MapSheet = Pick<MapImage, 'blank' | 'warning'> & { page: HTMLCanvasElement };

export async function renderMapSheet(geometry: SheetGeometry, choices: PrintSettings): Promise<MapSheet> {
  if (geometry.zoom > zoomLimits.most || geometry.zoom < zoomLimits.least) {
    throw new Error(translateText('Scale is out of range for this area — pick a smaller scale.'));
  }
  const { paperW, paperH, dpi, mapW_px: w, mapH_px: h } = geometry;
  await loadSheetFont([choices.title, choices.preparedBy, ...shownNames()]);
  const { img, project, blank, warning } = await renderMapImage(geometry, w, h);
  const pen = createRaster(Math.round(paperW * dpi), Math.round(paperH * dpi));
  pen.fillStyle = '#fff';
  pen.fillRect(0, 0, pen.canvas.width, pen.canvas.height);
  const margin = Math.round(sheetMargin * dpi);
  const sheet: Sheet = {
    pen,
    geometry,
    area: { x: margin, y: margin, w, h },
    project: (lng, lat) => {
      const [x, y] = project(lng, lat);
      return [x + margin, y + margin];
    },
  };
  drawInsideMap(sheet, () => {
    pen.drawImage(img, margin, margin);
    releaseRaster(img);
    drawGrid(sheet, choices.grid, choices.gridColor);
    drawSheetItems(sheet);
    if (choices.legend) drawLegend(sheet);
  });
  drawNeatline(sheet, 0, 0.45);
  drawNeatline(sheet, neatlineGap, 0.2);
  if (choices.ticks) drawEdgeTicks(sheet, choices.grid);
  drawTitleBlock(sheet, choices);
  return { page: pen.canvas, blank, warning };
}

export function drawInsideMap({ pen, area: { x, y, w, h } }: Sheet, draw: () => void): void {
  pen.save();
  pen.beginPath();
  pen.rect(x, y, w, h);
  pen.clip();
  draw();
  pen.restore();
}

/** Sizes are millimetres. */
function drawNeatline(sheet: Sheet, distance: number, width: number): void {
  const { pen, area } = sheet;
  const toPixels = (length: number): number => Math.round(mm(sheet, length));
  const gap = toPixels(distance);
  Object.assign(pen, { strokeStyle: '#111', lineWidth: Math.max(1, toPixels(width)) });
  pen.strokeRect(area.x - gap, area.y - gap, area.w + 2 * gap, area.h + 2 * gap);
}
