/**
 * Draws the pins of the pin catalogue in both sets, a frame with a glyph each. Most glyphs come from Maki (CC0), which
 * is made for this size, and from Material Symbols (Apache-2.0).
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { fileURLToPath } from 'node:url';
import { runnerImport } from 'vite';

const root = fileURLToPath(new URL('../..', import.meta.url));
const require = createRequire(import.meta.url);

/** Glyphs of our own are drawn on a square of 15, as Maki's are. */
const line = (d, width = 2) =>
  `<path d="${d}" fill="none" stroke="currentColor" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;
const shape = (d) => `<path d="${d}" fill="currentColor"/>`;
/**
 * Keys are the names after `own/` in the table of glyphs. `line` and `shape` paint in
 * `currentColor`, so one glyph serves every category and both sets.
 */
const own = {
  exclamation: line('M7.5 2V8.6', 3) + line('M7.5 12.9V13', 3.2),
  cliff: shape('M1 14V2.5H7L8 6 7.3 9 9 14Z') + line('M11.8 2.5V9M9.8 7.3 11.8 9.6 13.8 7.3', 1.6),
  river: line('M5 1C1 5 9 7 4.5 14', 2.2) + line('M11 1C7 5 15 7 10.5 14', 2.2),
  antlers:
    shape('M7.5 14.5 5.2 11.2 5 8.5H10L9.8 11.2Z') +
    line('M6 8.6C2.6 8 1.4 5.4 2 1.6M4.6 7.6 5.4 3M9 8.6C12.4 8 13.6 5.4 13 1.6M10.4 7.6 9.6 3', 1.5),
  crosshair: line('M12 7.5A4.5 4.5 0 1 1 3 7.5 4.5 4.5 0 1 1 12 7.5M7.5 1V5M7.5 10V14M1 7.5H5M10 7.5H14', 1.7),
  surveyMark: line('M7.5 2 13.6 12.6H1.4Z', 1.9) + line('M7.5 9.1V9.2', 2.4),
  magnifier: line('M10.4 6.2A4.2 4.2 0 1 1 2 6.2 4.2 4.2 0 1 1 10.4 6.2M9.6 9.6 13.3 13.3', 2.2),
  tick: line('M2.2 8 6 11.8 12.8 3.6', 2.8),
  ring: line('M12.5 7.5A5 5 0 1 1 2.5 7.5 5 5 0 1 1 12.5 7.5', 2.6),
  list: line('M1.6 3.6 2.8 4.8 5 2.2M1.6 10.6 2.8 11.8 5 9.2M8.2 4H13.4M8.2 11H13.4', 1.9),
  letterA: line('M2.6 13 7.5 2 12.4 13M4.6 9.4H10.4', 2.4),
  letterB: line('M4 2H7.8A2.6 2.6 0 0 1 7.8 7.2H4ZM4 7.2H8.4A2.9 2.9 0 0 1 8.4 13H4Z', 2.4),
};

/**
 * From the id of a pin to `kind/name`, where the kind is `own` or a key of `files`. An id of the
 * catalogue that has no entry here stops the run, because `placeGlyph` splits the missing value.
 */
const glyphs = {
  waypoint: 'maki/diamond',
  flag: 'symbol/flag',
  camp: 'symbol/camping',
  summit: 'maki/mountain',
  trailhead: 'symbol/hiking',
  viewpoint: 'maki/viewpoint',
  signpost: 'symbol/signpost',
  alert: 'own/exclamation',
  hazard: 'maki/caution',
  danger_nogo: 'symbol/block',
  restricted: 'maki/roadblock',
  cliff_drop: 'own/cliff',
  washout: 'symbol/tsunami',
  first_aid: 'maki/hospital',
  safe_zone: 'symbol/verified_user',
  shelter: 'maki/shelter',
  ranger_station: 'maki/ranger-station',
  parking: 'maki/parking',
  restroom: 'maki/toilet',
  fuel_gas: 'maki/fuel',
  water: 'maki/water',
  stream: 'own/river',
  lake_pond: 'symbol/waves',
  boat_launch: 'maki/slipway',
  fishing_spot: 'maki/aquarium',
  rod_cast: 'symbol/phishing',
  catch_trophy: 'symbol/trophy',
  game_animal: 'symbol/pets',
  buck_deer: 'own/antlers',
  shot_kill: 'own/crosshair',
  stand_blind: 'maki/observation-tower',
  trail_camera: 'symbol/videocam',
  compass: 'symbol/explore',
  survey_point: 'own/surveyMark',
  grid_area: 'symbol/grid_on',
  photo_pin: 'symbol/photo_camera',
  note_report: 'symbol/description',
  checklist: 'own/list',
  inspection: 'own/magnifier',
  person: 'symbol/person',
  gps_location: 'symbol/satellite_alt',
  star_poi: 'maki/star',
  favorite: 'maki/heart',
  visited: 'own/tick',
  unvisited: 'own/ring',
  archived: 'symbol/archive',
  access_gate: 'maki/gate',
  gate_closure: 'symbol/lock',
  label_a: 'own/letterA',
  label_b: 'own/letterB',
};

/** Glyphs that fill their square are drawn smaller, narrow and flat ones larger. */
const sizes = {
  access_gate: 52,
  archived: 41,
  boat_launch: 50,
  cliff_drop: 41,
  danger_nogo: 38,
  gate_closure: 46,
  grid_area: 41,
  hazard: 49,
  parking: 51,
  restricted: 41,
  rod_cast: 52,
  shelter: 50,
  stand_blind: 50,
  summit: 52,
  trail_camera: 41,
  viewpoint: 50,
  washout: 40,
};
/**
 * Side of the glyph's square in units of the 72 by 88 pin, for ids without an entry in `sizes`.
 */
const usualSize = 45;

const colors = {
  Navigation: '#1d4ed8',
  Hazards: '#c81e1e',
  'Safety & Facilities': '#15803d',
  'Water & Fishing': '#0e7490',
  Hunting: '#92400e',
  'Survey & Recon': '#7e22ce',
  'Status & POI': '#be185d',
  'Access & Labels': '#1f2937',
};

/**
 * Both resolve through the installed packages, so a glyph that a package does not have throws
 * instead of giving an empty pin.
 */
const files = {
  maki: (name) => require.resolve(`@mapbox/maki/icons/${name}.svg`),
  // The filled variant is taken here, while the icons of the interface use the one without
  // `-fill`.
  symbol: (name) => require.resolve(`@material-symbols/svg-400/rounded/${name}-fill.svg`),
};

/** The glyph in a square with the given middle. */
function placeGlyph(glyph, { x, y, size }) {
  const [kind, name] = glyph.split('/');
  // SVG applies the list from right to left: the glyph's corner moves to the origin, is scaled
  // there, then goes to the corner of the target square. An own glyph of size 45 around 36, 35
  // gets translate(13.5 12.5) scale(3), so its 15 units reach from 13.5 to 58.5 across.
  const place = (scale, left, top) =>
    `transform="translate(${x - size / 2} ${y - size / 2}) scale(${scale}) translate(${-left} ${-top})"`;
  if (kind === 'own') return `<g ${place(size / 15, 0, 0)}>${own[name]}</g>`;
  const svg = readFileSync(files[kind](name), 'utf8');
  // Only the width is read as the side, so the viewBox must be square. Its origin matters as well:
  // with `0 -960 960 960` the top is -960, and without taking it off the glyph would land far
  // above the pin.
  const [left, top, side] = svg
    .match(/viewBox="([^"]+)"/)[1]
    .split(' ')
    .map(Number);
  // All paths of the file become subpaths of one. This needs each to start with an absolute `M`,
  // as a relative start would count from the end of the path before. Line breaks inside the data
  // become single spaces.
  const outlines = [...svg.matchAll(/<path[^>]* d="([^"]+)"/g)].map((match) => match[1].replace(/\s+/g, ' '));
  // Material Symbols leave a margin of a twelfth, Maki's none.
  const margin = kind === 'symbol' ? side / 12 : 0;
  // The margin is cut from both sides, so that glyphs of both sources fill the same square. A side
  // of 960 has a margin of 80, which leaves 800 to fit into the size.
  const scale = size / (side - 2 * margin);
  return `<path fill="currentColor" ${place(Number(scale.toFixed(4)), left + margin, top + margin)} d="${outlines.join('')}"/>`;
}

/** The tip is at the bottom in the middle. Hazards have corners, so that they stand out without their colour too. */
const frames = {
  round: 'M36 85C32 76 4 60 4 35A32 32 0 0 1 68 35C68 60 40 76 36 85Z',
  diamond: 'M36 85 28 71 5 42Q1 36 6 31L31 5Q36 1 41 5L66 31Q71 36 67 42L44 71Z',
};

function drawPin(id, category, isHighVisibility) {
  const color = colors[category];
  const frame = frames[category === 'Hazards' ? 'diamond' : 'round'];
  // The high-visibility set swaps the two: the frame takes the category's colour and the glyph
  // turns white. `ink` reaches the glyph through `color` on the root, which `currentColor` reads.
  const [fill, ink] = isHighVisibility ? [color, '#fff'] : ['#fff', color];
  const rim = isHighVisibility ? '#fff' : color;
  // The frame is painted twice. The dark stroke reaches 3 units outside the outline and the rim
  // above it only 1.5, so a dark edge of 1.5 units remains around the pin. The second fill hides
  // the inner half of the dark stroke.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="72" height="88" viewBox="0 0 72 88" color="${ink}">
<path d="${frame}" fill="${fill}" stroke="#0b1220" stroke-width="6" stroke-linejoin="round"/>
<path d="${frame}" fill="${fill}" stroke="${rim}" stroke-width="3" stroke-linejoin="round"/>
${placeGlyph(glyphs[id], { x: 36, y: 35, size: sizes[id] ?? usualSize })}
</svg>
`;
}

/**
 * The app's catalogue decides which pins are written. The name of a category must be a key of
 * `colors`: a missing one raises no error but puts the word undefined into the SVG as its colour.
 */
const { pinCatalog } = (await runnerImport(`${root}/src/objects/editor/pin-catalog.ts`)).module;
for (const [folder, isHighVisibility] of [
  ['pins', false],
  ['pins-hv', true],
]) {
  // Both folders get the same file names, so the two drawings of a pin differ only in their
  // folder. `recursive` also lets the call pass when the folder exists.
  mkdirSync(`${root}/public/icons/${folder}`, { recursive: true });
  for (const { name, pins } of pinCatalog) {
    for (const { id } of pins)
      writeFileSync(`${root}/public/icons/${folder}/${id}.svg`, drawPin(id, name, isHighVisibility));
  }
}
