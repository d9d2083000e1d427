/** Label glyphs: Noto Sans as distance fields, in files of 256 characters. */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { promisify } from 'node:util';
import { removePublicFolder, writePublicFile } from './public-files.mjs';

const require = createRequire(import.meta.url);
const drawRange = promisify(require('fontnik').range);

const fontFiles = {
  'Noto Sans Regular': '400Regular/NotoSans_400Regular.ttf',
  'Noto Sans Bold': '700Bold/NotoSans_700Bold.ttf',
  'Noto Sans Italic': '400Regular_Italic/NotoSans_400Regular_Italic.ttf',
  noto_sans_regular: '400Regular/NotoSans_400Regular.ttf',
  noto_sans_bold: '700Bold/NotoSans_700Bold.ttf',
};

/**
 * Latin, Greek, Cyrillic, Vietnamese and punctuation: the ranges that the font covers. The renderer draws a range that
 * has no file with the device's fonts, but leaves out a letter that a file lacks. So half-covered ranges stay away.
 */
const rangeStarts = [0, 256, 512, 768, 1024, 7680, 8192];

export async function makeFonts() {
  removePublicFolder('fonts');
  for (const [stack, file] of Object.entries(fontFiles)) {
    const font = readFileSync(require.resolve(`@expo-google-fonts/noto-sans/${file}`));
    for (const start of rangeStarts) {
      const end = start + 255;
      writePublicFile(`fonts/${stack}/${start}-${end}.pbf`, await drawRange({ font, start, end }));
    }
  }
}
