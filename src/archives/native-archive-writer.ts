/** Writes a file into the Android shell's store of archives. */
import { encodeBase64 } from '../core/base64';
import type { ArchiveFilesPlugin } from '../core/host-plugins';
import { GatheredStream } from './gathered-stream';
import type { Bytes } from './join-bytes';
import { ownStorageError } from './own-storage-error';

export async function openNativeStream(plugin: ArchiveFilesPlugin, name: string): Promise<GatheredStream> {
  const { token } = await plugin.open({ name });
  if (token === undefined || token === null) throw new Error('native archive open returned no token');
  return new GatheredStream({
    async write(position, bytes) {
      const { written } = await plugin.write({ token, position, data: await encodeBase64(bytes) });
      if (Number.isFinite(written) && written !== bytes.length) throw shortWriteError(bytes, written, position);
    },
    close: () => plugin.close({ token }),
    abort: () => plugin.abort({ token, name }),
  });
}

const shortWriteError = (bytes: Bytes, written: number | undefined, position: number): Error =>
  ownStorageError(
    'ArchiveTruncatedError',
    `The saved map is incomplete — a write of ${bytes.length} bytes reached storage as ${written} (at offset ${position}). Nothing was kept, so no space was wasted. Try again, or download a smaller area or zoom range.`,
  );
