import { readFileSync } from 'node:fs';
import type { Plugin } from 'vite';

const fill = (page: string): string =>
  page.replace(/<!-- panel (\S+) -->/g, (_, panel) => fill(readFileSync(`src/${panel}.html`, 'utf8')));

/** Puts the markup of each panel where the page says `<!-- panel folder/name -->`. */
export const composePage = (): Plugin => ({
  name: 'compose-page',
  transformIndexHtml: { order: 'pre', handler: fill },
  handleHotUpdate({ file, server }) {
    if (file.endsWith('.html')) server.ws.send({ type: 'full-reload' });
  },
});
