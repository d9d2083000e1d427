/** Ties a printed sheet to the ground: paper, scale and resolution give the extent of its map and the pixels of its picture. */
import { equatorRadius } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { metresPerInch, type PrintBounds } from '../../objects/store/print-support';
import { tileCentre } from './mercator';

export type SheetGeometry = {
  /** The paper in inches, as it lies. */
  paperW: number;
  paperH: number;
  land: boolean;
  mapW_in: number;
  mapH_in: number;
  mapW_px: number;
  mapH_px: number;
  dpi: number;
  /** The denominator of the scale. */
  D: number;
  /** Metres on the ground for each pixel. */
  mpp: number;
  /** Of a world made of 256-pixel tiles. */
  zoom: number;
  center: LatLng;
  groundW_m: number;
  groundH_m: number;
};

/** All in inches. */
export const sheetMargin = 0.3;
export const titleBlockHeight = 0.95;

const equator = 2 * Math.PI * equatorRadius;
const pixelBudget = { fine: 120_000_000, coarse: 36_000_000 };
const lowestDpi = 72;

const cosine = ({ lat }: LatLng): number => Math.cos((lat * Math.PI) / 180);

/** What the device can draw of this paper, at most the resolution that was chosen. */
export function effectiveDpi(width: number, height: number, chosen: number, isCoarse: boolean): number {
  const possible = Math.floor(Math.sqrt(pixelBudget[isCoarse ? 'coarse' : 'fine'] / (width * height)));
  return Math.min(chosen, Math.max(lowestDpi, possible));
}

type SheetLayout = {
  /** In inches. */
  paper: readonly [width: number, height: number];
  map: readonly [width: number, height: number];
  dpi: number;
  center: LatLng;
};

/** `scale` is a denominator, or the zoom of a map view whose resolution the sheet keeps. */
export function measureSheet(
  { paper: [paperW, paperH], map: [mapW_in, mapH_in], dpi, center }: SheetLayout,
  scale: number | { viewZoom: number },
): SheetGeometry {
  const mapW_px = Math.round(mapW_in * dpi);
  const mapH_px = Math.round(mapH_in * dpi);
  const isDenominator = typeof scale === 'number';
  const mpp = isDenominator
    ? (mapW_in * metresPerInch * scale) / mapW_px
    : (cosine(center) * equator) / (512 * 2 ** scale.viewZoom);
  return {
    ...{ paperW, paperH, land: paperW > paperH, mapW_in, mapH_in, mapW_px, mapH_px, dpi, center, mpp },
    D: isDenominator ? scale : Math.round((mpp * mapW_px) / (mapW_in * metresPerInch)),
    zoom: Math.log2((cosine(center) * equator) / (256 * mpp)),
    groundW_m: mpp * mapW_px,
    groundH_m: mpp * mapH_px,
  };
}

/** Exactly what is on paper, also where a sheet covers so much that its northern half shows less ground. */
export function sheetBounds({ center, zoom, mapW_px, mapH_px }: SheetGeometry): PrintBounds {
  const corner = (x: number, y: number): LatLng => tileCentre(center, zoom, mapW_px, mapH_px, x, y);
  const { lat: north, lng: west } = corner(0, 0);
  const { lat: south, lng: east } = corner(mapW_px, mapH_px);
  return { south, west, north, east };
}

/** From sizes on paper to pixels. */
export const pointsToPixels = (points: number, dpi: number): number => (points * dpi) / 72;
export const millimetresToPixels = (millimetres: number, dpi: number): number => (millimetres * dpi) / 25.4;
