/** Hands a file to the user, in the way that the host allows: a share sheet, or a download. */
import { recordError } from '../core/error-log';
import { errorText } from '../core/error-text';
import { writeExportFile } from '../core/exports-folder';
import { host } from '../core/host';
import type { FilesPlugin, SharePlugin } from '../core/host-plugins';
import { translateText } from '../core/i18n/translation';
import { showToast } from './toasts';

export type SaveOptions = {
  /** The file's own type unless given. */
  mime?: string;
  title?: string;
  text?: string;
  /** The heading of the dialog in which the user chooses a place, where there is one. */
  dialogTitle?: string;
};

export type FileExportResult = {
  /** "cancelled" is the user's choice, "error" a failure that is in the log already. */
  method: 'share' | 'download' | 'error' | 'cancelled';
  /** Of the file that a native shell keeps. */
  uri?: string;
  error?: string;
};

/** A download that has begun keeps the file; until then its address must hold. */
const addressLife = 15_000; // ms

export async function saveOrShareFile(
  blob: Blob,
  fileName: string,
  options: SaveOptions = {},
): Promise<FileExportResult> {
  const { files, share } = host();
  if (files && share) return shareFromShell(files, share, blob, fileName, options);
  const { mime = blob.type || 'application/octet-stream', title = fileName } = options;
  const file = new File([blob], fileName, { type: mime });
  if (isPhone() && navigator.canShare?.({ files: [file] })) {
    try {
      await navigator.share({ files: [file], title });
      return { method: 'share' };
    } catch {
      // Dismissed, or too long after the user's press: the file is downloaded.
    }
  }
  return download(file);
}

const nativeFailures = /FileProvider|IllegalArgument|getUriForFile|Sharing failed|Unable to resolve/i;

async function shareFromShell(
  files: FilesPlugin,
  plugin: SharePlugin,
  blob: Blob,
  fileName: string,
  { title = fileName, text = fileName, dialogTitle = translateText('Save to Files or share') }: SaveOptions,
): Promise<FileExportResult> {
  const uri = await writeExportFile(files, blob, fileName);
  try {
    await plugin.share({ title, text, url: uri, dialogTitle });
    return { method: 'share', uri };
  } catch (error) {
    const message = errorText(error);
    if (!nativeFailures.test(message)) return { method: 'cancelled', uri };
    recordError(error, 'file-export');
    return { method: 'error', uri, error: message };
  }
}

function isPhone(): boolean {
  const { userAgent, maxTouchPoints, userAgentData } = navigator as Navigator & { userAgentData?: { mobile: boolean } };
  if (userAgentData) return userAgentData.mobile;
  if (/Android|iPhone|iPad|iPod|Mobile/i.test(userAgent)) return true;
  return maxTouchPoints > 1 && matchMedia('(pointer: coarse)').matches;
}

function download(file: File): FileExportResult {
  const url = URL.createObjectURL(file);
  const link = Object.assign(document.createElement('a'), { href: url, download: file.name });
  document.body.append(link);
  link.click();
  link.remove();
  setTimeout(() => URL.revokeObjectURL(url), addressLife);
  return { method: 'download' };
}

/** For exports of which the user needn't hear more than a failure. False after one. */
export async function saveOrShareExport(data: BlobPart | BlobPart[], fileName: string, mime: string): Promise<boolean> {
  try {
    const blob = new Blob(Array.isArray(data) ? data : [data], { type: mime });
    const { error } = await saveOrShareFile(blob, fileName, { dialogTitle: translateText('Save or share map data') });
    if (error) throw new Error(error);
    return true;
  } catch (error) {
    console.error('[export] failed', error);
    showToast(translateText('Export failed: {error}', { error: errorText(error) }), { type: 'error', duration: 6000 });
    return false;
  }
}

/** The name with which an item leaves the app: letters and digits alone are safe in every file system. */
export const exportFileName = (name: string, extension: string): string =>
  `${(name || 'archive').replace(/[^a-z0-9]+/gi, '_')}${extension}`;
