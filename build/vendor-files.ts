import { readdirSync, readFileSync } from 'node:fs';
import sirv from 'sirv';
import type { Plugin } from 'vite';

/** Packages that the app loads by address, and only when it needs them. */
const folders = { sqlite: 'node_modules/@sqlite.org/sqlite-wasm/dist' };

const isForBrowsers = (file: string): boolean => /\.(mjs|js|wasm)$/.test(file) && file !== 'node.mjs';

/** Serves the files of some packages as they are, under `/vendor/`. */
export const vendorFiles = (): Plugin => ({
  name: 'vendor-files',
  configureServer(server) {
    for (const [name, folder] of Object.entries(folders)) server.middlewares.use(`/vendor/${name}`, sirv(folder));
  },
  buildStart() {
    if (this.environment.mode !== 'build') return;
    for (const [name, folder] of Object.entries(folders)) {
      for (const file of readdirSync(folder).filter(isForBrowsers)) {
        const source = readFileSync(`${folder}/${file}`);
        this.emitFile({ type: 'asset', fileName: `vendor/${name}/${file}`, source });
      }
    }
  },
});
