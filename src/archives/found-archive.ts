import { tellOtherTabs } from './archive-changes';
import { BrokenArchiveError, describeArchive } from './archive-description';
import { archiveFileSize, type FileOfRecord } from './archive-files';
import { openRecordReader } from './archive-reader';
import { type ArchiveRecord, isArchiveRecord } from './archive-record';
import { archiveStore } from './offline-stores';

/**
 * Lists an archive again whose record was lost or damaged: its file tells what is in it. False when the file is broken;
 * fails when it can't be read now.
 */
export async function listFoundArchive(file: FileOfRecord): Promise<boolean> {
  const size = await archiveFileSize(file);
  if (size === null) throw new Error(`${file.fileName} could not be measured`);
  try {
    const description = await describeArchive(await openRecordReader(file), size);
    const { name, kind } = description.sourceMeta ?? {};
    const id = file.fileName.replace(/\.pmtiles$/i, '');
    const record: ArchiveRecord = {
      ...{ id, ...file, ...description, importedAt: Date.now(), bundled: false },
      name: typeof name === 'string' && name ? name : `Archive ${id.slice(0, 6)}`,
      kind: kind === 'dem' ? 'dem' : 'tiles',
    };
    await archiveStore.updateItem(id, (stored) => (isArchiveRecord(stored) ? stored : record));
  } catch (error) {
    if (error instanceof BrokenArchiveError) return false;
    throw error;
  }
  tellOtherTabs();
  return true;
}
