/** Notices when somebody saves a file of the plugin they are writing. */
import { folderStamp } from './package/reader';

/** In milliseconds. */
const pause = 1000;

/** `stamp` tells the folder as it was read. Returns the function that ends the watch. */
export function watchFolder(
  folder: FileSystemDirectoryHandle,
  stamp: string,
  { onChange, onFailure }: { onChange(): Promise<unknown>; onFailure(error: unknown): void },
): () => void {
  let known = stamp;
  let isChecking = false;
  async function check(): Promise<void> {
    const next = await folderStamp(folder);
    if (next === known) return;
    known = next;
    await onChange();
  }
  const timer = setInterval(async () => {
    if (isChecking) return;
    isChecking = true;
    await check().catch(onFailure);
    isChecking = false;
  }, pause);
  return () => clearInterval(timer);
}
