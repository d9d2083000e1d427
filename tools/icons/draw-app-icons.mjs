/** Draws the icons of the installed app: a Q made of a contour line, with a summit in it. */
import { writeFileSync } from 'node:fs';
import { openDrawingPage, root } from './drawing-page.mjs';

/** The height line, slightly irregular as on a map; `scale` makes the lines around it. */
const contour = (scale, width, opacity = 1) => `
  <path transform="translate(246 244) scale(${scale})" stroke-width="${width / scale}" opacity="${opacity}"
    d="M-6-158C62-166 130-128 152-58C172 8 150 84 94 126C40 166-40 166-96 126C-152 86-172 12-150-56C-130-116-76-150-6-158Z"/>`;

/** Small icons show the mark alone and larger, or its lines would blur. */
function drawIcon({ size, maskable }) {
  const isSmall = size < 64;
  const markSize = maskable ? 0.82 : isSmall ? 1.12 : 1;
  const corner = maskable ? 0 : 112;
  return `
    <svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 512 512">
      <clipPath id="tile"><rect width="512" height="512" rx="${corner}"/></clipPath>
      <g clip-path="url(#tile)">
        <rect width="512" height="512" fill="#111111"/>
        <g transform="translate(256 256) scale(${markSize}) translate(-256 -256)" fill="none" stroke="#d97824"
          stroke-linecap="round" stroke-linejoin="round">
          ${isSmall ? '' : contour(1.42, 7, 0.4) + contour(1.82, 7, 0.26) + contour(2.24, 7, 0.16)}
          <path d="M342 340L406 404" stroke="#111111" stroke-width="${isSmall ? 0 : 84}"/>
          ${contour(1, isSmall ? 50 : 42)}
          <path d="M342 340L406 404" stroke-width="${isSmall ? 54 : 44}"/>
          <path d="M156 292L230 174L266 230L286 204L336 292Z" fill="#f4efe6" stroke="#f4efe6" stroke-width="10"/>
        </g>
      </g>
    </svg>`;
}

const icons = {
  'icon-32': { size: 32 },
  'icon-192': { size: 192 },
  'icon-512': { size: 512 },
  'icon-maskable-192': { size: 192, maskable: true },
  'icon-maskable-512': { size: 512, maskable: true },
};

const page = await openDrawingPage();
for (const [name, icon] of Object.entries(icons)) {
  await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>${drawIcon(icon)}`);
  writeFileSync(`${root}/public/icons/${name}.png`, await page.locator('svg').screenshot({ omitBackground: true }));
}
await page.context().browser().close();
