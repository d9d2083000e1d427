/** Asks before a download that the device may have no room for. */
import { type StorageStatus, storageStatus } from '../../archives/storage-status';
import { formatBytes } from '../../core/format-bytes';
import { translateText } from '../../core/i18n/translation';
import { qAlert, qConfirm } from '../../ui/dialogs';
import { showToast } from '../../ui/toasts';
import { makeRoomForMap } from '../tiles/tile-budget';

/**
 * A tenth of the free space is left over: 900 MB need 1000 MB free.
 */
const usablePart = 0.9;

/** What has to be freed first, in bytes; 0 or less when there is room. */
const missingRoom = (bytes: number, { free }: StorageStatus): number => (free === null ? 0 : bytes / usablePart - free);

/** `label` names what is downloaded. False when the user would rather not start. */
export async function checkStorageBeforeDownload(bytes: number, label: string): Promise<boolean> {
  let status = await storageStatus();
  // Sizes that are zero, negative or not finite can't be compared, and unknown free space counts
  // as nothing missing; the download then starts without a question.
  if (!(bytes > 0 && Number.isFinite(bytes)) || missingRoom(bytes, status) <= 0) return true;
  // Deleting cached tiles is tried where the app's quota sets the limit; otherwise the user is
  // asked straight away.
  if (status.limit === 'quota') {
    const freeBefore = status.free ?? 0;
    const hasRoom = async (): Promise<boolean> => {
      const now = await storageStatus();
      // A reading without a figure is dropped and the earlier one kept. The outer status is
      // replaced, so the question further down quotes the latest numbers.
      if (now.free !== null) status = now;
      return missingRoom(bytes, status) <= 0;
    };
    await makeRoomForMap(missingRoom(bytes, status), hasRoom);
    // Measured once more after the clearing, as the outcome counts and not what was meant to be
    // deleted.
    if (await hasRoom()) {
      // The gain in free space between the two readings, not a sum of tile sizes.
      const freed = formatBytes((status.free ?? 0) - freeBefore);
      showToast(translateText('Freed {fmt} of cached tiles to make room', { fmt: freed }), 4000);
      return true;
    }
  }
  return askWhetherToStart(bytes, label, status);
}

async function askWhetherToStart(bytes: number, label: string, status: StorageStatus): Promise<boolean> {
  const numbers = describeRoom(bytes, label, status);
  // More than the whole storage, such as 3000 MB of 2000, leaves no choice to offer: the user is
  // told and the answer is false. An unknown total skips this.
  if (status.total !== null && bytes > status.total) {
    const advice = translateText(
      '{numbers}\n\nEven with nothing else stored it would not fit. Pick a smaller area or a lower maximum zoom.',
      { numbers },
    );
    await qAlert(advice, { title: translateText('Not enough storage') });
    return false;
  }
  const remedy =
    status.limit === 'quota'
      ? translateText('Delete an offline map first, or download a smaller area or zoom range.')
      : translateText('Free up space on the device, or download a smaller area or zoom range.');
  const question = translateText('{numbers}\n\nIt will likely stop part-way. {remedy}\n\nStart anyway?', {
    numbers,
    remedy,
  });
  return qConfirm(question, { title: translateText('Low on storage'), okLabel: translateText('Download anyway') });
}

function describeRoom(bytes: number, label: string, { free, used, total, limit }: StorageStatus): string {
  const params = { label, needed: formatBytes(bytes), free: formatBytes(free) };
  // Brings its own leading space and brackets, so the sentence still closes properly when the
  // total is unknown and this is empty.
  const usage =
    total === null
      ? ''
      : ` (${translateText('{used} of {total} used', { used: formatBytes(used), total: formatBytes(total) })})`;
  return limit === 'quota'
    ? translateText('{label} needs about {needed}. This device has {free} of app storage left{usage}.', {
        ...params,
        usage,
      })
    : translateText('{label} needs about {needed}. This device has {free} of free space left on the device{usage}.', {
        ...params,
        usage,
      });
}
