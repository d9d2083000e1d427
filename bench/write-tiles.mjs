import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { PMTiles } from 'pmtiles';

/** Puts the world map that comes with the app into a folder, as a tile service would offer it. */
export async function writeTiles(folder) {
  const file = await readFile('public/data/world.pmtiles');
  const archive = new PMTiles({
    getKey: () => 'world',
    getBytes: async (offset, length) => ({
      data: file.buffer.slice(file.byteOffset + offset, file.byteOffset + offset + length),
    }),
  });
  for (let z = 0; z <= 5; z++) {
    for (let x = 0; x < 2 ** z; x++) {
      await mkdir(`${folder}/${z}/${x}`, { recursive: true });
      for (let y = 0; y < 2 ** z; y++) {
        const tile = await archive.getZxy(z, x, y);
        await writeFile(`${folder}/${z}/${x}/${y}`, new Uint8Array(tile?.data ?? 0));
      }
    }
  }
}
