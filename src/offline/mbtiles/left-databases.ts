/** Each conversion has a folder in here for its database, and holds a Web Lock with the name of that folder. */
export const databaseFolder = 'mbtiles-databases';

/** Deletes what pages left behind that were closed in the middle of a task. */
export async function removeLeftDatabases(): Promise<void> {
  const root = await navigator.storage.getDirectory();
  const parent = await root.getDirectoryHandle(databaseFolder).catch(() => null);
  if (!parent) return;
  for await (const name of parent.keys()) {
    await navigator.locks.request(`${databaseFolder}/${name}`, { ifAvailable: true }, async (lock) => {
      if (lock) await parent.removeEntry(name, { recursive: true });
    });
  }
}
