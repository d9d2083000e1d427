import { readdir, readFile, writeFile } from 'node:fs/promises';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import type { Plugin } from 'vite';

const isText = (name: string): boolean => /\.(html|js|mjs|css|json|svg|wasm)$/.test(name);

async function compress(path: string): Promise<void> {
  const content = await readFile(path);
  if (content.length > 1000) await writeFile(`${path}.gz`, await promisify(gzip)(content)); // else not worth the headers
}

/** Puts a compressed copy beside each text; a web server gives it in place of the file. */
export const compressFiles = (): Plugin => ({
  name: 'compress-files',
  apply: 'build',
  async closeBundle() {
    const entries = await readdir(this.environment.config.build.outDir, { recursive: true, withFileTypes: true });
    const texts = entries.filter((entry) => entry.isFile() && isText(entry.name));
    await Promise.all(texts.map((entry) => compress(`${entry.parentPath}/${entry.name}`)));
  },
});
