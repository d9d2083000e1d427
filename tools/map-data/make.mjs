/** Makes the map data that the app serves: `npm run make`, or `npm run make world` for one part of it. */
import { makeFonts } from './fonts.mjs';
import { makeSprites } from './sprites/sprites.mjs';
import { makeStyles } from './styles.mjs';
import { makeCounties } from './world/counties.mjs';
import { makeNames } from './world/names.mjs';
import { makeWorld } from './world/world.mjs';

/** In this order: the sprites hold the icons that the styles name. */
const parts = {
  styles: makeStyles,
  sprites: makeSprites,
  fonts: makeFonts,
  world: makeWorld,
  names: makeNames,
  counties: makeCounties,
};

const wanted = process.argv.slice(2);
for (const name of wanted) if (!Object.hasOwn(parts, name)) throw new Error(`No part is called ${name}`);
for (const [name, make] of Object.entries(parts)) {
  if (wanted.length > 0 && !wanted.includes(name)) continue;
  await make();
  console.log(`${name} made`);
}
