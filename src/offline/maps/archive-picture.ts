/** Small pictures of saved maps, made from their own tiles, so that two areas of one basemap look different. */
import { MercatorCoordinate } from 'maplibre-gl';
import { openRecordReader } from '../../archives/archive-reader';
import { type ArchiveRecord, isRasterTileType, tileAreaOf } from '../../archives/archive-record';
import { isInGrid } from '../../archives/tile-maths';
import { recordError } from '../../core/error-log';
import { moduleState } from '../../core/module-state';

/** Twice as many pixels as on the page. */
const side = 176;
/** A tile of a stranger may be huge. */
const maxTileBytes = 2_000_000;

const state = moduleState(() => ({
  pictures: new Map<string, HTMLCanvasElement>(),
  /** One after the other: the panel answers meanwhile. */
  drawing: Promise.resolve(),
}));

/** Empty until it is drawn, and for good when the map can't be read: its check tells why. */
export function archivePicture(record: ArchiveRecord): HTMLCanvasElement {
  const known = state.pictures.get(record.id);
  if (known) return known;
  const canvas = Object.assign(document.createElement('canvas'), { width: side, height: side });
  state.pictures.set(record.id, canvas);
  state.drawing = state.drawing
    .then(() => drawArchive(record, canvas))
    .catch((error) => void recordError(error, 'archive-picture', 'warn'));
  return canvas;
}

/** The middle of the area, as large as the picture; of an archive without such coarse tiles, a part of it. */
async function drawArchive(record: ArchiveRecord, canvas: HTMLCanvasElement): Promise<void> {
  const context = canvas.getContext('2d');
  if (!context) return;
  const { minLon, minLat, maxLon, maxLat } = tileAreaOf(record);
  const northWest = MercatorCoordinate.fromLngLat([minLon, maxLat]);
  const southEast = MercatorCoordinate.fromLngLat([maxLon, minLat]);
  const extent = Math.min(southEast.x - northWest.x, southEast.y - northWest.y);
  const isRaster = isRasterTileType(record.tileType);
  const tileSize = isRaster ? 256 : 512;
  const fittingZoom = Math.round(Math.log2(side / tileSize / extent));
  const z = Math.min(record.maxZoom, Math.max(record.minZoom, fittingZoom));
  const tileSpan = Math.max(side / extent / 2 ** z, tileSize / 2);
  const left = ((northWest.x + southEast.x) / 2) * 2 ** z * tileSpan - side / 2;
  const top = ((northWest.y + southEast.y) / 2) * 2 ** z * tileSpan - side / 2;

  const reader = await openRecordReader(record);
  const drawTile = isRaster ? drawImageTile : (await import('./vector-picture')).drawVectorTile;
  for (let x = Math.floor(left / tileSpan); x * tileSpan < left + side; x++) {
    for (let y = Math.floor(top / tileSpan); y * tileSpan < top + side; y++) {
      const tile = isInGrid({ z, x, y }) ? await reader.getZxy(z, x, y) : undefined;
      if (!tile || tile.data.byteLength > maxTileBytes) continue;
      context.save();
      context.translate(Math.round(x * tileSpan - left), Math.round(y * tileSpan - top));
      await drawTile(context, tile.data, Math.ceil(tileSpan));
      context.restore();
    }
  }
}

async function drawImageTile(context: CanvasRenderingContext2D, data: ArrayBuffer, size: number): Promise<void> {
  const image = await createImageBitmap(new Blob([data]));
  context.drawImage(image, 0, 0, size, size);
  image.close();
}
