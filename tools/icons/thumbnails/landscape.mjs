/**
 * The invented coast that every layer picture shows: the sea in the lower left, mountains in the upper right, a river
 * from a lake to a bay with a town. One unit is half a pixel of a picture; heights are in metres, below 0 is sea.
 */

/** The same numbers on every run. */
function random(x, y) {
  // `Math.imul` keeps the products in 32 bits, where a plain product would lose its low digits.
  // The bit operations drop fractions, so both arguments should be whole, as `noise` passes them.
  const mixed = Math.imul(Math.imul(x, 374761393) ^ Math.imul(y, 668265263) ^ 0x5bd1e995, 1274126177);
  // `>>> 0` makes the number unsigned, so the result lies from 0 up to, but not including, 1.
  return ((mixed ^ (mixed >>> 15)) >>> 0) / 2 ** 32;
}

function noise(x, y) {
  const [left, top] = [Math.floor(x), Math.floor(y)];
  // The easing is flat at both ends, so that neighbouring cells join without a visible crease.
  const ease = (part) => part * part * (3 - 2 * part);
  const [across, down] = [ease(x - left), ease(y - top)];
  const upper = random(left, top) * (1 - across) + random(left + 1, top) * across;
  const lower = random(left, top + 1) * (1 - across) + random(left + 1, top + 1) * across;
  return upper * (1 - down) + lower * down;
}

/** Noise with finer and finer detail, from 0 to 1; `scale` is the size of the largest features. */
export function roughness(x, y, scale, octaves = 4) {
  let [sum, weight, total] = [0, 1, 0];
  for (let octave = 0; octave < octaves; octave++) {
    const grain = 2 ** octave / scale;
    // Each octave halves the size of the features and is shifted, or the grid corners of all
    // octaves would coincide at the origin.
    sum += weight * noise(x * grain + octave * 19.7, y * grain + octave * 7.3);
    total += weight;
    weight /= 2;
  }
  // Dividing by the sum of the weights, 1.875 for four octaves, keeps the result between 0 and 1.
  return sum / total;
}

/**
 * `from` may be the larger one: from 0 to -150, a value of -75 gives 0.5. The two must differ, or
 * the division has no result.
 */
export const smoothStep = (from, to, value) => {
  const part = Math.min(1, Math.max(0, (value - from) / (to - from)));
  return part * part * (3 - 2 * part);
};

const river = [
  [176, 92],
  [160, 104],
  [153, 122],
  [136, 132],
  [126, 150],
  [104, 158],
  [92, 176],
  [70, 190],
];
const upperRiver = [
  [256, 20],
  [238, 34],
  [226, 52],
  [206, 60],
  [196, 76],
];
const creek = [
  [256, 150],
  [228, 150],
  [210, 138],
  [186, 142],
  [168, 130],
  [153, 122],
];

/**
 * Ways that meet share a point, such as 104, 134 for the motorway and the road, so a shared point
 * has to be moved in each. Many ends lie beyond 0 to 256, so that lines run off the edge of a
 * picture.
 */
export const ways = {
  river,
  upperRiver,
  creek,
  motorway: [
    [-10, 30],
    [30, 62],
    [62, 104],
    [104, 134],
    [140, 168],
    [172, 214],
    [190, 270],
  ],
  road: [
    [104, 134],
    [130, 118],
    [142, 92],
    [150, 62],
    [176, 40],
    [186, -10],
  ],
  sideRoad: [
    [140, 168],
    [176, 164],
    [204, 176],
    [236, 170],
    [270, 190],
  ],
  lane: [
    [62, 104],
    [84, 82],
    [80, 52],
    [104, 22],
    [100, -10],
  ],
  railway: [
    [-10, 54],
    [40, 96],
    [76, 126],
    [112, 150],
    [146, 190],
    [160, 270],
  ],
  trail: [
    [142, 92],
    [164, 72],
    [182, 62],
    [200, 40],
    [222, 30],
    [240, 8],
    [262, -4],
  ],
  loopTrail: [
    [176, 164],
    [190, 150],
    [196, 120],
    [214, 104],
    [236, 108],
    [262, 96],
  ],
  border: [
    [-10, 20],
    [60, 44],
    [104, 78],
    [150, 70],
    [196, 104],
    [270, 118],
  ],
  coastPath: [
    [-10, 84],
    [24, 112],
    [50, 140],
    [84, 168],
    [104, 196],
    [116, 262],
  ],
};

export const places = { town: [112, 142], lake: [186, 84], summit: [222, 78], pass: [214, 34], bay: [58, 206] };

function distanceToWay(x, y, points) {
  let nearest = Number.POSITIVE_INFINITY;
  for (let i = 1; i < points.length; i++) {
    const [[ax, ay], [bx, by]] = [points[i - 1], points[i]];
    const [dx, dy] = [bx - ax, by - ay];
    // The position of the nearest spot along the segment, held between its ends. Neighbouring
    // points must differ, because their squared distance is the divisor.
    const part = Math.min(1, Math.max(0, ((x - ax) * dx + (y - ay) * dy) / (dx * dx + dy * dy)));
    nearest = Math.min(nearest, Math.hypot(x - ax - part * dx, y - ay - part * dy));
  }
  return nearest;
}

export function isLake(x, y) {
  // A slanted ellipse around 186, 84, the spot that `places.lake` names too. The noise moves its
  // edge in and out by up to 0.35 of the radius.
  const [along, across] = [(x - 186 + (y - 84) * 0.7) / 19, (y - 84 - (x - 186) * 0.5) / 13];
  return Math.hypot(along, across) + (roughness(x, y, 14) - 0.5) * 0.7 < 1;
}

export function heightAt(x, y) {
  const bay = 0.13 * (1 - smoothStep(0, 52, Math.hypot(x - 66, y - 194)));
  const island = 0.16 * (1 - smoothStep(0, 20, Math.hypot(x - 26, y - 168)));
  // Rises from -0.3 in the lower left corner to 0.7 in the upper right. Noise shifts it by up to
  // 0.12, the bay takes away at most 0.13 and the island adds at most 0.16.
  const inland = (x - y + 256) / 512 - 0.3 + (roughness(x, y, 54, 5) - 0.5) * 0.24 - bay + island;
  // The sea ends here: -0.1 gives -140 metres. Land starts above 4 metres, so a height of 0 or
  // less is enough to tell the sea.
  if (inland <= 0) return inland * 1400;
  // Folding the noise at its middle makes sharp crests where it crosses 0.5.
  const ridges = 1 - Math.abs(2 * roughness(x + 31, y + 90, 76, 5) - 1);
  const mountains = smoothStep(0.06, 0.5, inland) * ridges ** 2 * 2300;
  const toValley = Math.min(...[river, upperRiver, creek].map((way) => distanceToWay(x, y, way)));
  // Along a river only 12 percent of the mountain height stays, and the full height returns 46
  // units away. This carves valleys, so that the rivers do not run over ridges.
  return 4 + inland * 420 + mountains * (0.12 + 0.88 * smoothStep(0, 46, toValley));
}

/**
 * Woods become more likely above 150 metres: there the noise needs to pass 0.43, below it 0.58.
 * The shift by 400 takes the noise from another region than the terrain does.
 */
export const isForest = (x, y, height) =>
  height > 12 && height < 1250 && roughness(x + 400, y, 34) + (height > 150 ? 0.09 : -0.06) > 0.52;
