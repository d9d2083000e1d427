/** Paints the invented landscape in the manner of a map. Sizes are in pixels of the 256-pixel canvas. */
import { heightAt, isForest, isLake, places, roughness, smoothStep, ways } from './landscape.mjs';

export const canvasSize = 256;

/**
 * Gives red, green and blue from 0 to 255: `#3d5632` becomes 61, 86, 50.
 */
const parse = (colour) => [1, 3, 5].map((start) => Number.parseInt(colour.slice(start, start + 2), 16));
/**
 * Works on lists, not on colour strings, and leaves fractions, which are rounded only when the
 * pixel is stored.
 */
const mix = (from, to, part) => from.map((value, i) => value + (to[i] - value) * part);

/** The colour at a value between `[value, colour]` stops, in steps when `banded`. */
function colourAt(stops, value, banded) {
  // The stops must ascend. Values before the first or after the last take the colour of that end.
  // Between stops at 0 and 100, a value of 25 mixes in a quarter of the second colour, or keeps
  // the first when banded.
  const next = stops.findIndex(([stop]) => stop > value);
  if (next < 0) return stops.at(-1)[1];
  if (next === 0) return stops[0][1];
  const [[low, from], [high, to]] = [stops[next - 1], stops[next]];
  return banded ? from : mix(from, to, (value - low) / (high - low));
}

/** Heights and slopes of the part of the landscape that a picture shows. */
function surveyView({ x, y, span }) {
  // The grid reaches beyond the canvas, so that the last column and row still have a neighbour to
  // the right and below for their slope.
  const width = canvasSize + 2;
  const unit = span / canvasSize;
  const heights = new Float32Array(width * width);
  for (let row = 0; row < width; row++) {
    for (let column = 0; column < width; column++) {
      heights[row * width + column] = heightAt(x + column * unit, y + row * unit);
    }
  }
  return (column, row) => {
    const at = row * width + column;
    const height = heights[at];
    // Slopes are in metres per unit of the landscape, so the shading of a hillside does not depend
    // on the span.
    return { height, east: (heights[at + 1] - height) / unit, south: (heights[at + width] - height) / unit };
  };
}

/** Light from the upper left: 0 in shadow, 0.5 on level ground, 1 in full light. */
const lightOn = (east, south) => 0.5 - (east + south) / 2 / Math.hypot(55, east, south, east + south);

function imageryColour(style, x, y, height, east, south) {
  const grain = roughness(x, y, 3, 2) - 0.5;
  if (height <= 0 || isLake(x, y)) {
    // A lake lies above sea level, so its height says nothing about its depth and it gets a fixed
    // shade. The sea is darkest from 150 metres down.
    const depth = height <= 0 ? smoothStep(0, -150, height) : 0.8;
    return mix(mix(style.shallow, style.deep, depth), [255, 255, 255], Math.max(0, grain) * 0.04);
  }
  // Rounding along the two diagonals gives every point of a patch the same value, which makes
  // slanted fields. The factor 40 takes neighbouring patches far apart in the noise.
  const field = roughness(Math.floor((x + y) / 9) * 40, Math.floor((x - y) / 7) * 40, 3, 1);
  let colour = mix(style.field, style.bare, field);
  colour = mix(colour, style.bare, smoothStep(250, 900, height));
  if (isForest(x, y, height)) colour = mix(colour, style.forest, 0.88);
  // Snow comes last, so that it covers rock and woods. The grain shifts its lower limit by up to
  // 250 metres, which frays the edge.
  colour = mix(colour, style.snow, smoothStep(1150, 1500, height + grain * 500));
  // Level ground gets 0.62 + 0.5 * 0.8 = 1.02 before the grain and so nearly keeps its colour.
  // Products above 255 are cut off when the pixel is stored.
  const light = 0.62 + lightOn(east, south) * 0.8 + grain * 0.28;
  return colour.map((value) => value * light);
}

function mapColour(style, x, y, { height, east, south }) {
  const isWater = height <= 0 || isLake(x, y);
  // The stops of the sea count depth downwards as positive numbers. A lake is coloured like a
  // depth of 20.
  let colour = isWater
    ? colourAt(style.sea, height <= 0 ? -height : 20, style.seaBands)
    : colourAt(style.land, height, style.landBands);
  if (!isWater && style.forest && isForest(x, y, height)) colour = mix(colour, style.forest, style.forestPart ?? 1);
  if (!style.relief || (isWater && !style.seaRelief)) return colour;
  // Level ground becomes 0 and is left as it is; slopes towards the light turn whiter, others take
  // the shadow colour.
  const light = lightOn(east, south) - 0.5;
  return mix(colour, light > 0 ? [255, 255, 255] : style.shadow, Math.abs(light) * 2 * style.relief);
}

/** How much of a pixel a line at every `step` of the height covers. */
function contourPart(height, slope, step, width) {
  const toLine = Math.abs(height / step - Math.round(height / step)) * step;
  // Metres to the nearest line divided by metres per pixel give the distance in pixels. At 101
  // metres with a step of 50, a slope of 2 and a width of 1.4, that is 0.5, and 0.7 + 0.5 - 0.5
  // covers 0.7 of the pixel. The lower limit of the slope prevents a division by zero on flat
  // ground.
  return Math.min(1, Math.max(0, width / 2 + 0.5 - toLine / Math.max(slope, 0.01)));
}

function addContours(colour, { step, width, ink, index }, height, slope) {
  const fine = contourPart(height, slope, step, width);
  // With `index`, each fifth line is drawn twice as wide and at full strength, the others at three
  // quarters.
  const bold = index ? contourPart(height, slope, step * 5, width * 2) : 0;
  return mix(colour, ink, Math.max(fine * 0.75, bold));
}

function paintGround(context, view, style) {
  const survey = surveyView(view);
  const unit = view.span / canvasSize;
  const image = context.createImageData(canvasSize, canvasSize);
  for (let row = 0; row < canvasSize; row++) {
    for (let column = 0; column < canvasSize; column++) {
      const [x, y, spot] = [view.x + column * unit, view.y + row * unit, survey(column, row)];
      let colour = style.imagery
        ? imageryColour(style.imagery, x, y, spot.height, spot.east, spot.south)
        : mapColour(style, x, y, spot);
      const lines = spot.height > 0 ? style.contours : style.depthContours;
      // `contourPart` expects metres per pixel, hence the factor `unit`.
      const slope = Math.hypot(spot.east, spot.south) * unit;
      // The terrain goes on below a lake, and without this exception its contours would cross the
      // water.
      if (lines && !(spot.height > 0 && isLake(x, y))) colour = addContours(colour, lines, spot.height, slope);
      if (style.coast && spot.height > -40) {
        // With a step of a million metres the only line within reach is the one at 0, so the
        // contour code draws the coast as well.
        colour = mix(colour, style.coast, spot.height < 40 ? contourPart(spot.height, slope, 1e6, 2.4) : 0);
      }
      // The clamped array of the image rounds the fractions and limits each value to 0 to 255.
      image.data.set([...colour, 255], (row * canvasSize + column) * 4);
    }
  }
  // This replaces every pixel instead of blending, so the ground has to come before all other
  // painting.
  context.putImageData(image, 0, 0);
}

function traceWay(context, points) {
  context.beginPath();
  context.moveTo(...points[0]);
  // Inner points pull the curve, which passes through the middles between them. Only the first and
  // last points are met exactly, and a way of two points is a straight line.
  for (let i = 1; i < points.length - 1; i++) {
    const [[x, y], [nextX, nextY]] = [points[i], points[i + 1]];
    context.quadraticCurveTo(x, y, (x + nextX) / 2, (y + nextY) / 2);
  }
  context.lineTo(...points.at(-1));
}

function drawWay(context, view, points, { ink, width, dash = [] }) {
  const scale = canvasSize / view.span;
  context.save();
  context.scale(scale, scale);
  context.translate(-view.x, -view.y);
  traceWay(context, points);
  // The path keeps its place when the transform is undone. Stroking after that leaves width and
  // dashes in pixels at any span.
  context.restore();
  // Round ends would grow into the gaps of a dashed line.
  Object.assign(context, { strokeStyle: ink, lineWidth: width, lineCap: dash.length ? 'butt' : 'round' });
  context.setLineDash(dash);
  context.stroke();
  context.setLineDash([]);
}

function drawTown(context, view, { ground, street, streetWidth = 3, building }) {
  const scale = canvasSize / view.span;
  context.save();
  context.scale(scale, scale);
  context.translate(places.town[0] - view.x, places.town[1] - view.y);
  // From here on the units are those of the landscape, counted from the middle of the town and
  // turned by about 41 degrees.
  context.rotate(0.72);
  if (ground) {
    context.fillStyle = ground;
    context.beginPath();
    context.roundRect(-32, -21, 64, 40, 9);
    context.fill();
  }
  if (street) {
    // The scale is still in force, so the width is divided by it to come out in pixels.
    Object.assign(context, { strokeStyle: street, lineWidth: streetWidth / scale });
    context.beginPath();
    for (const x of [-24, -12, 0, 12, 24]) context.rect(x, -17, 0, 32);
    for (const y of [-12, -1, 10]) context.rect(-29, y, 58, 0);
    context.stroke();
  }
  if (building) {
    context.fillStyle = building;
    for (let column = 0; column < 8; column++) {
      for (let row = 0; row < 6; row++) {
        // The size comes from the noise, between 2.2 and 4.4 units, so the houses differ but are
        // the same on each run.
        const size = 2.2 + roughness(column * 7, row * 9, 3, 1) * 2.2;
        // Leaves gaps between the houses, for example at column 1 and row 3, where 5 + 9 is a
        // multiple of 7.
        if ((column * 5 + row * 3) % 7) context.fillRect(-22.6 + column * 6, -15.6 + row * 5.4, size, size * 0.8);
      }
    }
  }
  context.restore();
}

function drawLabel(context, view, { text, at, ink, halo, size = 20, style = '600' }) {
  const [x, y] = at.map((value, i) => ((value - [view.x, view.y][i]) * canvasSize) / view.span);
  Object.assign(context, { font: `${style} ${size}px Inter`, textAlign: 'center', textBaseline: 'middle' });
  Object.assign(context, { strokeStyle: halo, lineWidth: 6, lineJoin: 'round', fillStyle: ink });
  // The halo goes below the letters, or its 6 pixels would eat into them.
  if (halo) context.strokeText(text, x, y);
  context.fillText(text, x, y);
}

/** Turns the colours of a style into lists of red, green and blue. */
function readColours(value) {
  // Other strings, such as `rgb(...)`, stay as they are, so the ground colours that are mixed must
  // be six-digit hex.
  if (typeof value === 'string' && /^#[0-9a-f]{6}$/.test(value)) return parse(value);
  if (Array.isArray(value)) return value.map(readColours);
  if (value?.constructor !== Object) return value;
  return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, readColours(part)]));
}

/** Casings go below the fills of all ways, or they would cut the crossings. */
function drawNetwork(context, view, network) {
  // An entry without strokes is skipped, so a style can switch off a way that it took over from a
  // shared set.
  const drawn = Object.entries(network).filter(([, strokes]) => strokes);
  // The 0 is for an empty network, where the maximum would otherwise be minus infinity.
  const layers = Math.max(0, ...drawn.map(([, strokes]) => strokes.length));
  // The first stroke of every way is drawn before the second of any. A way with a single stroke
  // therefore lies below the fills of cased ones.
  for (let layer = 0; layer < layers; layer++) {
    for (const [way, strokes] of drawn) if (strokes[layer]) drawWay(context, view, ways[way], strokes[layer]);
  }
}

/** `over` holds the ways that the map is about: they go above the others. */
export function paintMap(context, style) {
  // What is not named here counts as ground and has its colours turned into lists. Ways, town and
  // labels keep theirs as text for the canvas.
  const { view, ways: { river, ...network } = {}, over = {}, town, labels = [], extra, ...ground } = style;
  // A style's own `shadow` replaces the default, because it is spread after it.
  paintGround(context, view, readColours({ shadow: '#20242c', ...ground }));
  if (town) drawTown(context, view, town);
  // Rivers are finished before the other ways start, so that roads cross above them.
  if (river) drawNetwork(context, view, { upperRiver: river, creek: river, river });
  drawNetwork(context, view, network);
  drawNetwork(context, view, over);
  const unit = view.span / canvasSize;
  // Hands over the same conversion that labels use: with a span of 128 from 0, 0, the spot 10, 20
  // lands on pixel 20, 40.
  extra?.(context, ([x, y]) => [(x - view.x) / unit, (y - view.y) / unit]);
  for (const label of labels) drawLabel(context, view, label);
}
