/** The two icon sheets, each with the icons that the finished styles name. */
import { PNG } from 'pngjs';
import { readPublicFile, removePublicFolder, writePublicFile } from '../public-files.mjs';
import { drawDistanceField, drawPattern } from './draw-icon.mjs';
import { readPicture } from './pictures.mjs';

/**
 * Collects icon names from the written style files, draws each icon, and packs them into a PNG
 * with a JSON index, at normal and double size. The styles must therefore be made first. Styles
 * that share a sheet pool their names, and the set keeps one of each.
 */
const sheets = {
  'versatiles-basics/sprites': ['versatiles-colorful', 'versatiles-neutrino'],
  ofm: ['ofm-bright', 'osm-bright'],
};
const columns = 12;

export function makeSprites() {
  removePublicFolder('sprites');
  for (const [sheet, styles] of Object.entries(sheets)) {
    const names = new Set(styles.flatMap(findIconNames));
    for (const pixelRatio of [1, 2]) {
      // Sorting keeps the layout independent of the order of the layers.
      const { index, image } = packSheet([...names].sort(), pixelRatio);
      const path = `sprites/${sheet}${pixelRatio === 2 ? '@2x' : ''}`;
      writePublicFile(`${path}.json`, JSON.stringify(index));
      writePublicFile(`${path}.png`, image);
    }
  }
}

/** An expression's texts are icon names and the kinds of place they stand for; icon names begin with their group. */
function findIconNames(styleName) {
  const { layers } = JSON.parse(readPublicFile(`styles/${styleName}.json`));
  const values = layers.map(({ layout, paint }) => [layout?.['icon-image'], paint?.['fill-pattern']]);
  // Searching the JSON text reaches names at any depth of an expression; "basics:icon-bus" yields
  // "icon-bus", the form that the index uses.
  const names = JSON.stringify(values).matchAll(/"(?:basics:)?((?:icon|transport|marking|pattern)-[^"]+)"/g);
  return [...names].map(([, name]) => name);
}

function packSheet(names, pixelRatio) {
  const icons = names.map((name) => {
    const isPattern = name.startsWith('pattern-');
    return { name, sdf: !isPattern, ...(isPattern ? drawPattern : drawDistanceField)(readPicture(name), pixelRatio) };
  });
  // Square cells fit the widest icon. With cells of 34 pixels, icon 14 lands in column 2 of row 1,
  // at x 68 and y 34.
  const cell = Math.max(...icons.map(({ width }) => width));
  const sheet = new PNG({ width: cell * columns, height: cell * Math.ceil(icons.length / columns) });
  const index = {};
  for (const [place, { name, sdf, width, height, pixels }] of icons.entries()) {
    const x = (place % columns) * cell;
    const y = Math.floor(place / columns) * cell;
    for (let row = 0; row < height; row++) {
      // Rows are copied singly because icon and sheet differ in width; each pixel takes four
      // bytes.
      pixels.copy(sheet.data, ((y + row) * sheet.width + x) * 4, row * width * 4, (row + 1) * width * 4);
    }
    index[name] = { x, y, width, height, pixelRatio, sdf };
  }
  return { index, image: PNG.sync.write(sheet) };
}
