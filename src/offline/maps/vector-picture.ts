/** Draws a vector tile of any schema as a small picture: land, water, roads and borders, told by words in the layers' names. */
import { VectorTile, type VectorTileLayer } from '@mapbox/vector-tile';
import { PbfReader } from 'pbf';

const landColor = '#eeeade';
/** From the bottom to the top. */
const drawings: [name: RegExp, color: string, lineWidth: number][] = [
  [/^land|wood|forest|park|green|natural|^site/, '#cbdcb0', 0],
  [/water|ocean|lake|river/, '#8fc1dd', 1.5],
  [/building/, '#cfc6b8', 0],
  [/bound|admin/, '#8d8172', 1],
  [/road|street|transport|path|trail/, '#c47f36', 1.5],
];

export function drawVectorTile(context: CanvasRenderingContext2D, data: ArrayBuffer, size: number): void {
  const { layers } = new VectorTile(new PbfReader(new Uint8Array(data)));
  context.beginPath();
  context.rect(0, 0, size, size);
  context.clip(); // tiles reach a little into their neighbours
  context.fillStyle = landColor;
  context.fillRect(0, 0, size, size);
  for (const [name, color, lineWidth] of drawings) {
    Object.assign(context, { fillStyle: color, strokeStyle: color, lineWidth });
    for (const layer of Object.values(layers))
      if (name.test(layer.name)) drawLayer(context, layer, size, lineWidth > 0);
  }
}

function drawLayer(context: CanvasRenderingContext2D, layer: VectorTileLayer, size: number, hasLines: boolean): void {
  const scale = size / layer.extent;
  for (let index = 0; index < layer.length; index++) {
    const feature = layer.feature(index);
    if (feature.type === 1) continue;
    context.beginPath();
    for (const [start, ...points] of feature.loadGeometry()) {
      context.moveTo(start.x * scale, start.y * scale);
      for (const { x, y } of points) context.lineTo(x * scale, y * scale);
    }
    if (feature.type === 3) context.fill('evenodd');
    else if (hasLines) context.stroke();
  }
}
