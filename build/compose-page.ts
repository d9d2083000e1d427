import { readFileSync } from 'node:fs';
import { type Plugin, runnerImport } from 'vite';

type Icons = typeof import('../src/ui/icons');
type Glyphs = typeof import('../src/ui/icon-glyphs');

/** What is in sight before any script has run has its icons in the page. */
const firstView = ['shell/bottom-nav', 'map/input/map-controls', 'shell/desktop/search-box'];

/** Puts the markup of each panel where the page says `<!-- panel folder/name -->`. */
export const composePage = (): Plugin => ({
  name: 'compose-page',
  transformIndexHtml: {
    order: 'pre',
    async handler(page) {
      const { addGlyphs, renderIconSvg } = (await runnerImport<Icons>('./src/ui/icons.ts')).module;
      addGlyphs((await runnerImport<Glyphs>('./src/ui/icon-glyphs.ts')).module.glyphs);
      const drawIcons = (markup: string): string =>
        markup.replace(/data-icon="([^"]+)">/g, (placeholder, name) => placeholder + renderIconSvg(name, 22));
      const fill = (markup: string): string =>
        markup.replace(/<!-- panel (\S+) -->/g, (_, panel) => {
          const content = fill(readFileSync(`src/${panel}.html`, 'utf8'));
          return firstView.includes(panel) ? drawIcons(content) : content;
        });
      return fill(page);
    },
  },
  handleHotUpdate({ file, server }) {
    if (file.endsWith('.html')) server.ws.send({ type: 'full-reload' });
  },
});
