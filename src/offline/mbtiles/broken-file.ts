/** Tells from the first bytes of a file whether it is a whole SQLite database, before anything is copied. */

const signature = 'SQLite format 3\0';

export async function refuseBrokenFile(file: Blob): Promise<void> {
  const header = new DataView(await file.slice(0, 100).arrayBuffer());
  const start = new TextDecoder().decode(new Uint8Array(header.buffer, 0, Math.min(16, header.byteLength)));
  if (start !== signature) throw new Error('This is not an MBTiles file: it is not an SQLite database.');
  if (header.byteLength < 100 || file.size < declaredSize(header)) {
    throw new Error('This MBTiles file is cut short. Copy or download it again.');
  }
}

/** 0 when an old program wrote the file, which left the number of pages as it was. */
function declaredSize(header: DataView): number {
  const pageSize = header.getUint16(16) === 1 ? 65_536 : header.getUint16(16);
  const isCurrent = header.getUint32(24) === header.getUint32(92);
  return isCurrent ? pageSize * header.getUint32(28) : 0;
}
