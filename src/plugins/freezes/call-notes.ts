/** The files in which workers note a plugin that has frozen their page. Each has the name of that page. */

/** Fails in browsers without private files. */
export async function openNoteFolder(): Promise<FileSystemDirectoryHandle> {
  const root = await navigator.storage.getDirectory();
  return root.getDirectoryHandle('plugin-freezes', { create: true });
}

/** `take` says whether the page has gone, and the note with it. `id` is empty when no plugin has frozen it. */
export async function takeNotes(take: (page: string, id: string) => Promise<boolean>): Promise<void> {
  const folder = await openNoteFolder().catch(() => null);
  if (!folder) return;
  for await (const [page, entry] of folder.entries()) {
    try {
      const text = await (await (entry as FileSystemFileHandle).getFile()).text();
      if (await take(page, text.trim())) await folder.removeEntry(page);
    } catch {
      // Another page has taken it, or the frozen one still has it open.
    }
  }
}
