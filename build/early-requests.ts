import type { Plugin } from 'vite';

const stylesheetTag = /\s*<link rel="stylesheet"[^>]*>/;

/** The build puts the stylesheet after the scripts; the first paint needs it before them. */
function putStylesheetFirst(page: string): string {
  const [stylesheet] = page.match(stylesheetTag) ?? [''];
  return page.replace(stylesheet, '').replace(/\s*<script type="module"/, (script) => stylesheet + script);
}

function listPreloads(page: string): string[] {
  const addresses = (tag: RegExp): string[] => [...page.matchAll(tag)].map(([, address]) => address);
  return [
    ...addresses(/<script src="([^"]+)"/g).map((href) => `<link rel="preload" as="script" href="${href}">`),
    ...addresses(/<link rel="stylesheet".*? href="([^"]+)"/g).map(
      (href) => `<link rel="preload" as="style" crossorigin href="${href}">`,
    ),
    ...addresses(/<(?:script type="module"|link rel="modulepreload").*? (?:src|href)="([^"]+)"/g).map(
      (href) => `<link rel="modulepreload" crossorigin href="${href}">`,
    ),
  ];
}

/**
 * Names the page's files before its first script. In a page that carries its policy, a browser doesn't look ahead: it
 * would ask for each of the head's scripts only when the one before it has run, and for the app after the last.
 */
export const earlyRequests = (): Plugin => ({
  name: 'early-requests',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler: (page) =>
      putStylesheetFirst(page).replace('<script', (script) => [...listPreloads(page), script].join('\n    ')),
  },
});
