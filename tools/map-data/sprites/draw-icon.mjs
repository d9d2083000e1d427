/** Draws one icon of a sprite as pixels: a distance field that the map can colour, or a pattern as it is. */
import { Resvg } from '@resvg/resvg-js';

const pictureSize = 28;
/** Room around the picture for the distance field to fade in. */
const border = 3;
/** Samples per pixel of the sprite's normal size, each way. */
const fineness = 8;

/** How the renderer reads a distance field: the outline's value, and the change per pixel away from it. */
const outlineValue = 192;
const valuePerPixel = 32;

const renderSvg = (svg, width) => new Resvg(svg, { fitTo: { mode: 'width', value: width } }).render();

/** Patterns can't be coloured by the map. Their pictures have the size of the pattern. */
export function drawPattern(svg, pixelRatio) {
  const size = renderSvg(svg, undefined).width;
  const { width, height, pixels } = renderSvg(svg, size * pixelRatio);
  return { width, height, pixels };
}

export function drawDistanceField(svg, pixelRatio) {
  const size = pictureSize + 2 * border;
  const isInside = sampleShape(svg, size);
  const width = size * pixelRatio;
  const pixels = Buffer.alloc(width * width * 4);
  const toSample = (pixel) => Math.floor(((pixel + 0.5) * fineness) / pixelRatio);
  for (let y = 0; y < width; y++) {
    for (let x = 0; x < width; x++) {
      const value = outlineValue + valuePerPixel * measureDistance(isInside, toSample(x), toSample(y));
      pixels[(y * width + x) * 4 + 3] = Math.max(0, Math.min(255, Math.round(value)));
    }
  }
  return { width, height: width, pixels };
}

function sampleShape(svg, size) {
  const framed = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${size} ${size}" width="${size}" height="${size}">
    <svg x="${border}" y="${border}" width="${pictureSize}" height="${pictureSize}" viewBox="0 0 15 15">${svg}</svg></svg>`;
  const { width, pixels } = renderSvg(framed, size * fineness);
  return (x, y) => x >= 0 && y >= 0 && x < width && y < width && pixels[(y * width + x) * 4 + 3] > 127;
}

/** Pixels from here to the outline, negative outside the shape; further away than the border makes no difference. */
function measureDistance(isInside, x, y) {
  const reach = border * fineness;
  const side = isInside(x, y);
  let nearest = reach * reach;
  for (let dy = -reach; dy <= reach; dy++) {
    for (let dx = -reach; dx <= reach; dx++) {
      const squared = dx * dx + dy * dy;
      if (squared < nearest && isInside(x + dx, y + dy) !== side) nearest = squared;
    }
  }
  const distance = (Math.sqrt(nearest) - 0.5) / fineness;
  return side ? distance : -distance;
}
