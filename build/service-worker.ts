import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { basename } from 'node:path';
import { build, type Plugin } from 'vite';

/** Bundles the service worker into one classic script and tells it which files make up the app, and which script is the page's. */
async function bundle(appFiles: string[], entryScript: string, serial: string): Promise<string> {
  const result = await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    define: {
      APP_FILES: JSON.stringify(appFiles),
      ENTRY_SCRIPT: JSON.stringify(entryScript),
      BUILD_SERIAL: JSON.stringify(serial),
    },
    build: {
      write: false,
      rolldownOptions: {
        input: 'src/workers/service-worker.ts',
        treeshake: { moduleSideEffects: (id) => !id.includes('node_modules') },
        output: { format: 'iife', entryFileNames: 'service-worker.js' },
      },
    },
  });
  return (result as { output: { code: string }[] }).output[0].code;
}

const listPublicFiles = (): string[] =>
  readdirSync('public', { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => `${entry.parentPath}/${entry.name}`.replace(/^public\//, ''));

export const serviceWorker = (): Plugin => ({
  name: 'service-worker',
  configureServer(server) {
    const serial = `dev${Date.now()}`; // a new start of the server drops what the browser kept
    server.middlewares.use('/service-worker.js', async (_request, response) => {
      response.setHeader('Content-Type', 'text/javascript').end(await bundle([], '', serial));
    });
  },
  generateBundle: {
    order: 'post',
    async handler(_options, bundled) {
      const contents = new Map(
        Object.values(bundled).map((file) => [file.fileName, file.type === 'chunk' ? file.code : file.source]),
      );
      for (const name of listPublicFiles()) contents.set(name, readFileSync(`public/${name}`));
      contents.delete('404.html');

      // The same app has the same number: the browser then has nothing to update.
      const hash = createHash('sha256');
      for (const name of [...contents.keys()].sort()) hash.update(name).update(contents.get(name) ?? '');
      // The first file is the page, which the server gives at the root.
      const names = [...contents.keys()].filter((name) => name !== 'index.html');
      const files = ['/', ...names.map((name) => `/${name}`)];
      const entry = Object.values(bundled).find((file) => file.type === 'chunk' && file.isEntry);
      if (!entry) throw new Error('The page has no script');
      const source = await bundle(files, basename(entry.fileName), hash.digest('hex').slice(0, 8));
      this.emitFile({ type: 'asset', fileName: 'service-worker.js', source });
    },
  },
});
