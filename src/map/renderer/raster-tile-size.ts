/** How large raster tiles are drawn, and how they fade in. */
import { getDeviceProfile } from '../../core/device-profile';
import { moduleState } from '../../core/module-state';

/** The cross-fade of raster tiles. */
export const rasterFadeMs = 300;

const state = moduleState(() => ({ size: 0 }));

/** Half the usual size on sharp screens: the map then asks for one zoom level more. */
export function chooseRasterTileSize(device: {
  devicePixelRatio: number;
  metered: boolean;
  constrained: boolean;
}): 128 | 256 {
  return device.devicePixelRatio >= 2 && !device.metered && !device.constrained ? 128 : 256;
}

/** Decided once per run, so that every style and every prefetch agree. */
export function rasterTileSize(): number {
  state.size ||= chooseRasterTileSize({
    devicePixelRatio: globalThis.devicePixelRatio ?? 1,
    metered: (navigator as { connection?: { saveData?: boolean } }).connection?.saveData === true,
    constrained: getDeviceProfile().constrained,
  });
  return state.size;
}

/** How many zoom levels deeper than the map's zoom the tiles of a size are. */
export const getTileZoomOffset = (size: number): number => Math.round(Math.log2(512 / size));

export const rasterZoomOffset = (): number => getTileZoomOffset(rasterTileSize());
