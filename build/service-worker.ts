import { readdirSync } from 'node:fs';
import { build, type Plugin } from 'vite';

/** Bundles the service worker into one classic script and tells it which files make up the app. */
async function bundle(appFiles: string[]): Promise<string> {
  const result = await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    define: { APP_FILES: JSON.stringify(appFiles) },
    build: {
      write: false,
      rolldownOptions: {
        input: 'src/workers/service-worker.ts',
        output: { format: 'iife', entryFileNames: 'service-worker.js' },
      },
    },
  });
  return (result as { output: { code: string }[] }).output[0].code;
}

const publicFiles = (): string[] =>
  readdirSync('public', { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => `/${entry.parentPath}/${entry.name}`.replace('/public', ''));

export const serviceWorker = (): Plugin => ({
  name: 'service-worker',
  configureServer(server) {
    server.middlewares.use('/service-worker.js', async (_request, response) => {
      response.setHeader('Content-Type', 'text/javascript').end(await bundle([]));
    });
  },
  async generateBundle(_options, files) {
    const built = Object.keys(files)
      .filter((name) => name.startsWith('assets/'))
      .map((name) => `/${name}`);
    this.emitFile({
      type: 'asset',
      fileName: 'service-worker.js',
      source: await bundle(['/', ...built, ...publicFiles()]),
    });
  },
});
