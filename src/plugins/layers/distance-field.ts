/** The map tints icons whose alpha tells the distance from their edge; their edges are smooth then, and can have a halo. */

/** What the renderer expects: in pixels around the edge, and the share of it that lies outside. */
const reach = 8;
const outside = 0.75;
/** In pixels. Halos are narrower, so farther ones needn't be measured. */
const farthest = 5;

/** Takes a shape on transparent ground. */
export function toDistanceField({ data, width, height }: ImageData): ImageData {
  const shareAt = (x: number, y: number): number =>
    x < 0 || y < 0 || x >= width || y >= height ? 0 : data[4 * (y * width + x) + 3] / 255;

  /** From the nearest edge, in pixels; below zero within the shape. */
  function distanceAt(x: number, y: number): number {
    const own = shareAt(x, y);
    if (own > 0 && own < 1) return 0.5 - own;
    let nearest = farthest;
    for (let dy = -farthest; dy <= farthest; dy++) {
      for (let dx = -farthest; dx <= farthest; dx++) {
        const other = shareAt(x + dx, y + dy);
        if (other !== own) nearest = Math.min(nearest, Math.hypot(dx, dy) + 0.5 - Math.abs(other - own));
      }
    }
    return own === 0 ? nearest : -nearest;
  }

  const field = new ImageData(width, height);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      field.data[4 * (y * width + x) + 3] = Math.round(255 * (outside - distanceAt(x, y) / reach));
    }
  }
  return field;
}
