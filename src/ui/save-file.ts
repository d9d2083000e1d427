/** Hands a file to the user: the browser downloads it. */

export type SaveOptions = {
  /** The file's own type unless given. */
  mime?: string;
  /** The heading of the dialog in which the user chooses a place, where there is one. */
  dialogTitle?: string;
};
export type FileExportResult = { method: 'download' };

/** A download that has begun keeps the file; until then its address must hold. */
const addressLife = 15_000; // ms

export async function saveOrShareFile(
  blob: Blob,
  fileName: string,
  { mime = blob.type || 'application/octet-stream' }: SaveOptions = {},
): Promise<FileExportResult> {
  const url = URL.createObjectURL(blob.slice(0, blob.size, mime));
  const link = Object.assign(document.createElement('a'), { href: url, download: fileName });
  document.body.append(link);
  link.click();
  link.remove();
  setTimeout(() => URL.revokeObjectURL(url), addressLife);
  return { method: 'download' };
}

/** The name with which an item leaves the app: letters and digits alone are safe in every file system. */
export const exportFileName = (name: string, extension: string): string =>
  `${(name || 'archive').replace(/[^a-z0-9]+/gi, '_')}${extension}`;
