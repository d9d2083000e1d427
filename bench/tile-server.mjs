// A tile service for measuring and looking at the app without a network: the world map that comes with it.
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { PMTiles } from 'pmtiles';

export async function startTileServer(port) {
  const file = await readFile('public/data/world.pmtiles');
  const archive = new PMTiles({
    getKey: () => 'world',
    getBytes: async (offset, length) => ({
      data: file.buffer.slice(file.byteOffset + offset, file.byteOffset + offset + length),
    }),
  });
  const server = createServer(async (request, response) => {
    const [z, x, y] = request.url.split('/').slice(-3).map(Number);
    const tile = await archive.getZxy(z, x, y);
    response.writeHead(tile ? 200 : 204, {
      'access-control-allow-origin': '*',
      'cache-control': 'max-age=3600',
      'content-type': 'application/x-protobuf',
    });
    response.end(tile && Buffer.from(tile.data));
  });
  await new Promise((resolve) => server.listen(port, '127.0.0.1', resolve));
  return server;
}
