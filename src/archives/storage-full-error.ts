/** Every writer of archives passes its failures through `toStorageFullError`: a full storage is the user's to mend. */
import { formatBytes } from '../core/format-bytes';
import { isOwnStorageError, type OwnStorageError, ownStorageError } from './own-storage-error';
import { browserStorageEstimate } from './storage-status';

export type StorageFullError = OwnStorageError & { quotaExceeded: true };

const plenty = 100 * 1024 ** 2; // bytes

export function isQuotaError(error: unknown): boolean {
  if (!error || isOwnStorageError(error)) return false;
  const { name, code, message } = error as Partial<DOMException>;
  const hasQuotaCode = code === 22 || code === 1014; // the second is Firefox's
  return name === 'QuotaExceededError' || hasQuotaCode || /quota|storage.*full|no space/i.test(message ?? '');
}

/** Any other failure comes back as it is. */
export async function toStorageFullError<Failure>(error: Failure): Promise<Failure | StorageFullError> {
  if (!isQuotaError(error)) return error;
  const { quota, usage, free } = await browserStorageEstimate();
  // A device can be full long before the browser's own limit is reached: figures of that limit would contradict the message.
  const figures =
    free !== null && free < plenty
      ? ` ${formatBytes(usage)} of ${formatBytes(quota)} is in use (${formatBytes(free)} free).`
      : '';
  const message = `Not enough storage to finish this map.${figures} Delete an offline map or clear the tile cache in Settings ▸ Storage, or download a smaller area or zoom range.`;
  return Object.assign(ownStorageError('StorageFullError', message, error), { quotaExceeded: true as const });
}
