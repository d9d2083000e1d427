import type { Plugin } from 'vite';

/** The build puts the stylesheet after the scripts; the first paint needs it before them. */
export const stylesheetFirst = (): Plugin => ({
  name: 'stylesheet-first',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler(page) {
      const [stylesheet] = page.match(/\s*<link rel="stylesheet"[^>]*>/) ?? [''];
      return page.replace(stylesheet, '').replace(/\s*<script type="module"/, (script) => stylesheet + script);
    },
  },
});
