/** Turns heights into the pixels of a shading tile. It needs no page and no canvas: the worker and the page use it alike. */
import type { SunPosition } from '../../core/geo/sun';
import type { TerrainBandSpec } from '../../core/settings/settings';
import type { HeightsTile } from '../elevation/heights';
import {
  aspectSectors,
  bandAlpha,
  type Color,
  type Palette,
  type SlopePalette,
  slopeBands,
  sunShadeColors,
} from './shading-colors';

export type Shading =
  | { kind: 'angle'; palette: SlopePalette }
  | { kind: 'aspect'; palette: Palette }
  | { kind: 'sun'; sun: SunPosition }
  | { kind: 'bands'; bands: TerrainBandSpec };

/** An elevation tile, and the part of it that the shading tile shows: all of it, or a tile some zoom levels deeper. */
export type Ground = { z: number; y: number; part: { levels: number; column: number; row: number } };

export const shadingTileSize = 256;
const lowestAspectSlope = 10; // degrees; flatter ground faces nowhere
const rayCeiling = 3000; // m above the ground where the ray starts
const degree = Math.PI / 180;

/** The latitude in the middle of a row of tiles, in degrees. */
export const tileRowCenterLat = (y: number, z: number): number =>
  Math.atan(Math.sinh(Math.PI * (1 - (2 * (y + 0.5)) / 2 ** z))) / degree;

/** The ground size of a pixel of an elevation tile, in metres. */
export const getMetresPerPixel = (z: number, lat: number, size: number): number =>
  ((156543.03392 * Math.cos(lat * degree)) / 2 ** z) * (256 / size);

/** A colour as the four bytes of a pixel. */
const pixelOf = (color: Color): number => new Uint32Array(new Uint8Array(color).buffer)[0];

/** What a pixel of the elevation tile gets; 0 leaves it clear, as everything about an unknown height does. */
type PixelAt = (row: number, column: number) => number;

/** Square, four bytes a pixel, row by row from the north-west corner. */
export function shadePixels(tile: HeightsTile, ground: Ground, shading: Shading): Uint8ClampedArray<ArrayBuffer> {
  const metres = getMetresPerPixel(ground.z, tileRowCenterLat(ground.y, ground.z), tile.size);
  const pixelAt = painterOf(tile, metres, shading);
  const rows = pickPixels(tile.size, ground.part.levels, ground.part.row);
  const columns = pickPixels(tile.size, ground.part.levels, ground.part.column);
  const pixels = new Uint32Array(shadingTileSize ** 2);
  let index = 0;
  for (const row of rows) for (const column of columns) pixels[index++] = pixelAt(row, column);
  return new Uint8ClampedArray(pixels.buffer);
}

/** Which rows or columns of the elevation tile are shown. */
function pickPixels(size: number, levels: number, offset: number): Uint16Array {
  return Uint16Array.from({ length: shadingTileSize }, (_, index) => {
    const inWhole = Math.floor((offset * shadingTileSize + index) / 2 ** levels);
    return Math.min(size - 1, Math.floor((inWhole * size) / shadingTileSize));
  });
}

function painterOf(tile: HeightsTile, metres: number, shading: Shading): PixelAt {
  const slopes = measureSlopes(tile, metres);
  if (shading.kind === 'sun') return paintSun(tile, metres, slopes, shading.sun);
  if (shading.kind === 'bands') return paintBands(tile, slopes, shading.bands);
  return shading.kind === 'aspect' ? paintAspect(slopes, shading.palette) : paintSlope(slopes, shading.palette);
}

type Slopes = ReturnType<typeof measureSlopes>;

/** Between the neighbours of a pixel; at the edge of the tile, to its one neighbour. */
function measureSlopes({ size, data }: HeightsTile, metres: number) {
  const last = size - 1;
  /** How much the ground rises towards the east, in metres a metre. */
  const eastRise = (row: number, column: number): number => {
    const west = Math.max(0, column - 1);
    const east = Math.min(last, column + 1);
    return (data[row * size + east] - data[row * size + west]) / ((east - west) * metres || metres);
  };
  const southRise = (row: number, column: number): number => {
    const north = Math.max(0, row - 1);
    const south = Math.min(last, row + 1);
    return (data[south * size + column] - data[north * size + column]) / ((south - north) * metres || metres);
  };
  return {
    eastRise,
    southRise,
    /** In degrees. */
    angle(row: number, column: number): number {
      const east = eastRise(row, column);
      const south = southRise(row, column);
      return Math.atan(Math.sqrt(east * east + south * south)) / degree;
    },
    /** Where the slope faces, in degrees clockwise from north. */
    aspect: (row: number, column: number): number =>
      (Math.atan2(-eastRise(row, column), southRise(row, column)) / degree + 360) % 360,
  };
}

function paintSlope(slopes: Slopes, palette: SlopePalette): PixelAt {
  const steepestFirst = slopeBands.map((band) => ({ from: band.from, pixel: pixelOf(band[palette]) })).reverse();
  return (row, column) => {
    const angle = slopes.angle(row, column);
    for (const { from, pixel } of steepestFirst) if (angle >= from) return pixel;
    return 0;
  };
}

function paintAspect(slopes: Slopes, palette: Palette): PixelAt {
  const pixels = aspectSectors.map((sector) => pixelOf(sector[palette]));
  return (row, column) =>
    slopes.angle(row, column) >= lowestAspectSlope ? pixels[Math.round(slopes.aspect(row, column) / 45) % 8] : 0;
}

function paintBands({ size, data }: HeightsTile, slopes: Slopes, { variable, bands }: TerrainBandSpec): PixelAt {
  const painted = bands.map(({ min, max, color }) => {
    const [red, green, blue] = [1, 3, 5].map((start) => Number.parseInt(color.slice(start, start + 2), 16));
    return { min, max, pixel: pixelOf([red, green, blue, bandAlpha]) };
  });
  const values = {
    elevation: (row: number, column: number) => data[row * size + column],
    slope: slopes.angle,
    aspect: slopes.aspect,
  };
  const valueAt = values[variable];
  return (row, column) => {
    const value = valueAt(row, column);
    for (const { min, max, pixel } of painted) if (value >= min && value < max) return pixel;
    return 0;
  };
}

/** Ground is in the shade when it faces away from the sun, or when higher ground of the same tile stands before the sun. */
function paintSun({ size, data }: HeightsTile, metres: number, slopes: Slopes, sun: SunPosition): PixelAt {
  const [lit, shade, night] = [sunShadeColors.lit, sunShadeColors.shade, sunShadeColors.night].map(pixelOf);
  if (sun.altitudeDeg <= 0) return () => night;
  const altitude = sun.altitudeDeg * degree;
  const [toNorth, toEast] = [Math.cos(sun.azimuthDeg * degree), Math.sin(sun.azimuthDeg * degree)];
  const rise = metres * Math.tan(altitude);
  let highest = Number.NEGATIVE_INFINITY;
  for (const height of data) if (height > highest) highest = height; // NaN is never higher
  // Where a ray towards the sun passes, pixel by pixel, counted from its start.
  const northward = Int32Array.from({ length: size }, (_, step) => Math.round(-toNorth * step));
  const eastward = Int32Array.from({ length: size }, (_, step) => Math.round(toEast * step));

  const facesSun = (row: number, column: number): boolean =>
    Math.sin(altitude) +
      Math.cos(altitude) * (-slopes.eastRise(row, column) * toEast + slopes.southRise(row, column) * toNorth) >
    0;

  function isReached(row: number, column: number, start: number): boolean {
    const ceiling = Math.min(highest, start + rayCeiling);
    for (let step = 1; step < size; step++) {
      const sampleRow = row + northward[step];
      const sampleColumn = column + eastward[step];
      if (sampleRow < 0 || sampleColumn < 0 || sampleRow >= size || sampleColumn >= size) return true;
      const ray = start + step * rise;
      if (data[sampleRow * size + sampleColumn] > ray) return false;
      if (ray > ceiling) return true;
    }
    return true;
  }

  return (row, column) => {
    const height = data[row * size + column];
    if (Number.isNaN(height)) return 0;
    return facesSun(row, column) && isReached(row, column, height) ? lit : shade;
  };
}
