/** The map's picture on a page, and what is drawn over it. */
import type { Project } from './mercator';
import { releaseRaster } from './raster';
import type { Sheet } from './sheet-drawing';
import type { SheetGeometry } from './sheet-geometry';

/** What the user has to know of the picture. */
export type MapGaps = {
  /** Next to nothing is drawn. */
  blank: boolean;
  /** Such as that parts of it are missing. */
  warnings: string[];
};

export type MapImage = MapGaps & {
  img: HTMLCanvasElement;
  /** From a point to its pixel in the picture. */
  project: Project;
};

/** The picture in its place on the page, and what draws over it needs. */
export function placeMapImage(
  pen: CanvasRenderingContext2D,
  { img, project }: MapImage,
  geometry: SheetGeometry,
  area: Sheet['area'],
): Sheet {
  pen.drawImage(img, area.x, area.y);
  releaseRaster(img);
  return {
    pen,
    geometry,
    area,
    project: (lng, lat) => {
      const [x, y] = project(lng, lat);
      return [x + area.x, y + area.y];
    },
  };
}

export function drawInsideMap({ pen, area: { x, y, w, h } }: Sheet, draw: () => void): void {
  pen.save();
  pen.beginPath();
  pen.rect(x, y, w, h);
  pen.clip();
  draw();
  pen.restore();
}
