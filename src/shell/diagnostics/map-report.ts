/** What the map, its storage and its caches are like now, for support. */
import { opfsArchiveBytes } from '../../archives/archive-files';
import { totalArchiveBytes } from '../../archives/archive-list';
import { nativeArchiveBytes, nativeArchiveStoreInfo } from '../../archives/native-archive-store';
import { storageStatus } from '../../archives/storage-status';
import { APP_VERSION } from '../../core/app-version';
import { countActiveOverlays, deviceMemoryGb, getDeviceProfile, isAndroidWebView } from '../../core/device-profile';
import { TILE_CACHE_NAME } from '../../core/tile-caches';
import { currentBaseKey } from '../../map/basemaps/layer-catalogue';
import { currentMap } from '../../map/map-view';
import { mapDiagnostics } from '../../map/renderer/map-diagnostics';
import { getBudgetStats, tileCacheEntryCount, tileCacheSize } from '../../offline/tiles/tile-budget';
import { quarlTileStats } from '../../offline/tiles/worker-messages';
import { probe } from './probe';

/**
 * All fields are optional, since browsers differ in which of them they offer.
 */
type NetworkInformation = {
  effectiveType?: string;
  type?: string;
  saveData?: boolean;
  downlink?: number;
  rtt?: number;
};

/**
 * Null where the browser has no such interface. The values are copied one by one because they are
 * getters of a browser object, which would not show up as its own properties in JSON. A missing
 * `saveData` counts as false.
 */
function describeConnection() {
  const { connection } = navigator as { connection?: NetworkInformation };
  if (!connection) return null;
  const { effectiveType, type, saveData, downlink, rtt } = connection;
  return { effectiveType, type, saveData: saveData === true, downlink, rtt };
}

/** The kind that the key's prefix names. */
const baseType = (key: string): string => /^(vector|archive):/.exec(key)?.[1] ?? 'raster';

/**
 * Compares what the records claim with what the files take up. With 100 bytes in the records, 80
 * in OPFS and 50 in the native store, 30 are stranded. Without the records there is nothing to
 * compare with, so `stranded` is null rather than the whole size.
 */
async function describeArchives() {
  const [records, opfs, native, headroom] = await Promise.all([
    probe(totalArchiveBytes),
    probe(opfsArchiveBytes),
    probe(nativeArchiveBytes),
    probe(storageStatus),
  ]);
  // Bytes of files that no record names
  const stranded = records === null ? null : (opfs ?? 0) + (native ?? 0) - records;
  return { records, opfs, native, stranded, store: nativeArchiveStoreInfo(), headroom };
}

/**
 * Also stores the numbers in the shared `mapDiagnostics`. An empty answer leaves the earlier ones
 * there, but the caller gets the empty answer and not the old numbers.
 */
async function readTileStats() {
  const stats = await quarlTileStats();
  if (stats) mapDiagnostics.tiles = stats;
  return stats;
}

/** A part that can't be read is null. */
export async function getQuarlMapDiagnostics() {
  // The probes run together, so the slowest sets the wait and not their sum. The storage calls sit
  // inside functions so that a browser without `navigator.storage` fails within the probe and
  // gives null. `describeArchives` probes its own parts, so one unreadable store doesn't cost the
  // others.
  const [storage, persisted, archives, entries, bytes, tiles] = await Promise.all([
    probe(() => navigator.storage.estimate()),
    probe(() => navigator.storage.persisted()),
    describeArchives(),
    probe(tileCacheEntryCount),
    probe(tileCacheSize),
    probe(readTileStats),
  ]);
  // Read after the waiting, so view and base map are those of the moment when the report is put
  // together.
  const map = currentMap();
  const currentBase = currentBaseKey();
  const { prefetch, vectorPrefetch, webgl, tileHalo, tileCoverage, terrainQuality, rasterFade } = mapDiagnostics;
  // The order of the fields matters to the app's report, which keeps just the first 800 characters
  // of this as JSON: the version, browser and connection come first. The counters are cloned
  // because `mapDiagnostics` is live, and a report that was handed out must not change with it.
  return {
    appVersion: APP_VERSION,
    userAgent: navigator.userAgent,
    androidWebView: isAndroidWebView(),
    deviceMemoryGb: deviceMemoryGb(),
    connection: describeConnection(),
    currentBaseKey: currentBase,
    currentBaseType: baseType(currentBase),
    activeOverlayCount: countActiveOverlays(),
    zoom: map?.getZoom() ?? null,
    center: map?.getCenter() ?? null,
    storage,
    persisted,
    archives,
    tileCache: { name: TILE_CACHE_NAME, entries, bytes },
    cacheBudget: getBudgetStats(),
    tiles,
    ...structuredClone({ prefetch, vectorPrefetch, webgl, tileHalo, tileCoverage, terrainQuality, rasterFade }),
    profile: getDeviceProfile(),
  };
}
