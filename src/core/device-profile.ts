/** How much the device and its network can take: the limits for prefetching, tile caches and 3D terrain. */
import { hook } from './hook';

/** The parts of the browser's device information that TypeScript doesn't know. */
type DeviceInformation = { deviceMemory?: number; connection?: { saveData?: boolean; effectiveType?: string } };

/** The overlays on the map, the slope-angle layer included. */
export const countActiveOverlays = hook((): number => 0);

const deviceInformation = () => (globalThis.navigator ?? {}) as DeviceInformation;

/** Null when the browser doesn't tell. */
export function deviceMemoryGb(): number | null {
  const memory = Number(deviceInformation().deviceMemory);
  return memory > 0 ? memory : null;
}

export function isAndroidWebView(): boolean {
  const agent = globalThis.navigator?.userAgent ?? '';
  return /android/i.test(agent) && /\bwv\b|Version\/\d/.test(agent);
}

const limitsByTier = {
  severe: {
    raster: { deep: 200, fast: 40 },
    vector: { deep: 170, fast: 32 },
    batch: { deep: 4, fast: 4 },
    deepBufferScale: 0.6,
    gl3dCacheSize: 768,
    gl3dCacheZoomLevels: 5,
  },
  constrained: {
    raster: { deep: 300, fast: 60 },
    vector: { deep: 250, fast: 50 },
    batch: { deep: 6, fast: 6 },
    deepBufferScale: 0.8,
    gl3dCacheSize: 1200,
    gl3dCacheZoomLevels: 6,
  },
  normal: {
    raster: { deep: 6400, fast: 800 },
    vector: { deep: 5200, fast: 600 },
    batch: { deep: 10, fast: 8 },
    deepBufferScale: 1,
    gl3dCacheSize: 4096,
    gl3dCacheZoomLevels: 10,
  },
};

export type DeviceProfile = ReturnType<typeof getDeviceProfile>;

/** Computed from live values on each call. `deep` asks for the limits of a prefetch that the user waits for. */
export function getDeviceProfile({ deep = false } = {}) {
  const { saveData = false, effectiveType = '' } = deviceInformation().connection ?? {};
  const mem = deviceMemoryGb();
  const overlaysOn = countActiveOverlays();
  const slowNet = saveData || ['slow-2g', '2g', '3g'].includes(effectiveType);
  const hasCoarsePointer = globalThis.matchMedia?.('(pointer: coarse)').matches ?? false;
  const constrained =
    isAndroidWebView() || hasCoarsePointer || (mem !== null && mem <= 4) || overlaysOn >= 3 || slowNet;
  const severe = (mem !== null && mem <= 2) || overlaysOn >= 5 || saveData;

  const { raster, vector, batch, ...limits } = limitsByTier[severe ? 'severe' : constrained ? 'constrained' : 'normal'];
  const depth = deep ? 'deep' : 'fast';
  return {
    /** In GB; null when the browser doesn't tell. */
    mem,
    overlaysOn,
    slowNet,
    constrained,
    severe,
    deepAllowed: !saveData,
    /** The most tile addresses that one prefetch may queue. */
    rasterMaxUrls: raster[depth],
    vectorMaxUrls: vector[depth],
    /** Tiles fetched at a time. */
    batch: batch[depth],
    ...limits,
  };
}
