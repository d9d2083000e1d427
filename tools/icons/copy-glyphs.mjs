/**
 * Writes the outlines of the glyphs that the tables of icon names use into modules of the app.
 * A drawing in tools/icons/drawn goes before a Material Symbol (Apache-2.0) of the same name.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { fileURLToPath } from 'node:url';
import { runnerImport } from 'vite';

const root = fileURLToPath(new URL('../..', import.meta.url));
const require = createRequire(import.meta.url);

function readOutline(glyph) {
  const drawn = `${root}/tools/icons/drawn/${glyph}.svg`;
  // The drawing is looked for first. A name that neither folder nor package knows makes
  // `require.resolve` throw, so a misspelt glyph stops the run.
  const file = existsSync(drawn) ? drawn : require.resolve(`@material-symbols/svg-400/rounded/${glyph}.svg`);
  // The pattern finds a path only when `d` is its first attribute. A drawing written in another
  // way counts as having no path and fails the check below.
  const outlines = [...readFileSync(file, 'utf8').matchAll(/<path d="([^"]+)"/g)].map((match) => match[1]);
  if (outlines.length !== 1) throw new Error(`${file} must hold one path`);
  return outlines[0];
}

function writeGlyphs(file, constant, glyphs) {
  // Several icon names may share a glyph, so duplicates go first, and the sorting keeps the
  // written module the same when the tables are merely reordered.
  const lines = [...new Set(glyphs)].sort().map((glyph) => `  '${glyph}': '${readOutline(glyph)}',\n`);
  const opening =
    '/** Written by tools/icons/copy-glyphs.mjs. Material Symbols: Copyright Google, Apache License 2.0. */';
  writeFileSync(
    `${root}/src/ui/${file}`,
    `${opening}\nexport const ${constant}: Record<string, string> = {\n${lines.join('')}};\n`,
  );
}

/**
 * The tables are TypeScript, which `runnerImport` of Vite transforms before it runs them.
 */
const { appIcons, layerIcons } = (await runnerImport(`${root}/src/ui/icon-names.ts`)).module;
const { pluginIcons } = (await runnerImport(`${root}/src/ui/plugin-icon-names.ts`)).module;
const appGlyphs = [...appIcons.values(), ...layerIcons.values()];
writeGlyphs('icon-glyphs.ts', 'glyphs', appGlyphs);
// Glyphs that the app's own icons already use are left out here, so this module alone does not
// cover all plugin icons.
writeGlyphs(
  'plugin-icon-glyphs.ts',
  'pluginGlyphs',
  [...pluginIcons.values()].filter((glyph) => !appGlyphs.includes(glyph)),
);
