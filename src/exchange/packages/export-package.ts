/** Sends the whole map to another device as one file, with the offline maps of the view if the user likes. */
import { getArchiveFile, listArchives } from '../../archives/archive-list';
import type { ArchiveBounds } from '../../archives/archive-record';
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { settings } from '../../core/settings/settings';
import { getViewBounds } from '../../map/map-view';
import { mapObjects } from '../../objects/store/object-store';
import { loadMapItems } from '../../objects/store/persistence';
import { showChooser } from '../../ui/dialogs';
import { saveOrShareFile } from '../../ui/save-file';
import { showToast } from '../../ui/toasts';
import { buildKml } from '../formats/write-kml';
import { snapshotMap } from '../saved-maps/snapshot';
import { buildMapPackageZip } from './package-zip';

/** The bytes of the offline maps that one package may have. */
export const mapPackageTileCap = 800 * 1024 * 1024;

const safeExportName = (name: string): string =>
  (name || 'map')
    .replace(/[^\w .-]+/g, '_')
    .replace(/\s+/g, '_')
    .slice(0, 60) || 'map';

export async function exportMapPackage(): Promise<void> {
  const choice = await showChooser({
    title: translateText('Send a map package'),
    subtitle: translateText(
      'One .zip that QUARLITH opens whole and ATAK imports as a data package. Share it by any app, cable or card.',
    ),
    options: [
      { label: translateText('Map items only (small)'), icon: 'map_items', value: 'items' },
      { label: translateText('Map items + offline maps for this area'), icon: 'offline_tiles', value: 'tiles' },
    ],
  });
  if (!choice) return;
  try {
    await sendPackage(choice === 'tiles');
  } catch (error) {
    recordError(error, 'package-export');
    const text = translateText('Could not build the map package: {error}', { error: errorText(error) });
    showToast(text, { type: 'error', duration: 6000 });
  }
}

async function sendPackage(withTiles: boolean): Promise<void> {
  await loadMapItems();
  const name = settings.mapTitle.trim() || 'QUARLITH map';
  const data = snapshotMap();
  const map = { name, savedAt: Date.now(), objectCount: data.objects.length, data };
  const files = new Map<string, string | Blob>([
    ['quarlith/map.quarl', JSON.stringify(map)],
    ['objects.kml', buildKml(mapObjects())],
  ]);
  const { included, left } = withTiles ? await addArchives(files) : { included: 0, left: 0 };
  if (included > 0) {
    showToast(translateText('Building the map package. This can take minutes.'), { type: 'warn', duration: 600_000 });
  }
  const zip = await buildMapPackageZip({ name, files });
  const { error } = await saveOrShareFile(zip, `${safeExportName(name)}.zip`, {
    mime: 'application/zip',
    dialogTitle: translateText('Send map package'),
  });
  if (error) throw new Error(error);
  const parts = [
    translatePlural('Map package ready · {n} item', 'Map package ready · {n} items', map.objectCount),
    included > 0 && translatePlural('{n} offline map', '{n} offline maps', included),
    left > 0 && translateText('{n} too large to include', { n: left }),
  ];
  // Also to replace the message that it is being built.
  const type = included + left > 0 ? 'warn' : 'info';
  showToast(parts.filter(Boolean).join(' · '), { type, duration: 4500 });
}

const overlaps = (a: ArchiveBounds, b: ArchiveBounds): boolean =>
  a.minLat <= b.maxLat && a.maxLat >= b.minLat && a.minLon <= b.maxLon && a.maxLon >= b.minLon;

/** Counts those that were added, and those that are too large or can't be read. */
async function addArchives(files: Map<string, string | Blob>): Promise<{ included: number; left: number }> {
  const view = getViewBounds();
  const archives = (await listArchives()).filter((archive) => view && overlaps(archive, view));
  if (archives.length === 0) {
    const text = translateText('No offline maps cover this area — sending map items only');
    showToast(text, { type: 'warn', duration: 3500 });
  }
  let included = 0;
  let total = 0;
  for (const { id, name } of archives) {
    try {
      const { file } = await getArchiveFile(id);
      if (total + file.size > mapPackageTileCap) continue;
      files.set(freePath(files, safeExportName(name)), file);
      total += file.size;
      included++;
    } catch (error) {
      recordError(error, 'package-archive-read');
    }
  }
  return { included, left: archives.length - included };
}

/** Offline maps can have the same name. */
function freePath(files: Map<string, unknown>, name: string): string {
  const pathOf = (number: number) => `tiles/${name}${number > 1 ? ` ${number}` : ''}.pmtiles`;
  let number = 1;
  while (files.has(pathOf(number))) number++;
  return pathOf(number);
}
