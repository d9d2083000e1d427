/** Reads and writes the files that the app serves. */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';

const place = (path) => new URL(`../../public/${path}`, import.meta.url);

export function writePublicFile(path, content) {
  mkdirSync(dirname(fileURLToPath(place(path))), { recursive: true });
  writeFileSync(place(path), content);
}

export const readPublicFile = (path) => readFileSync(place(path), 'utf8');

/** So that files of an earlier run don't stay behind. */
export const removePublicFolder = (path) => rmSync(place(path), { recursive: true, force: true });
