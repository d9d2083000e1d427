// Builds the app and serves it as a web server on the internet would, to this computer alone. Optional: `--port 8080`,
// `--no-build`, and `--host 0.0.0.0` for other devices in the network.
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { parseArgs } from 'node:util';
import sirv from 'sirv';
import { build } from 'vite';

const { values } = parseArgs({
  options: {
    port: { type: 'string', default: process.env.PORT ?? '4800' },
    host: { type: 'string', default: 'localhost' },
    'no-build': { type: 'boolean' },
  },
});

if (!values['no-build']) await build({ logLevel: 'warn' });

const page = readFileSync('dist/index.html', 'utf8');
const notFound = readFileSync('dist/404.html');
const [, policy] = page.match(/http-equiv="Content-Security-Policy"\s+content="([^"]+)"/);

const files = sirv('dist', {
  etag: true,
  gzip: true,
  setHeaders(response, path) {
    // Which pages may frame this one can be said in a header only.
    response.setHeader('Content-Security-Policy', `${policy}; frame-ancestors 'none'`);
    response.setHeader('X-Content-Type-Options', 'nosniff');
    // Built files carry a hash in their name; all others are asked for anew.
    response.setHeader('Cache-Control', path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache');
  },
});

const server = createServer((request, response) => {
  if (request.headers.range) delete request.headers['accept-encoding']; // a part of the file itself
  files(request, response, () => response.writeHead(404, { 'Content-Type': 'text/html; charset=utf-8' }).end(notFound));
});
server.on('error', (error) => {
  console.error(
    error.code === 'EADDRINUSE' ? `Port ${values.port} is in use. Choose another: npm start -- --port 4801` : error,
  );
  process.exit(1);
});
server.listen(Number(values.port), values.host, () =>
  console.log(`QUARLITH runs at http://${values.host === '0.0.0.0' ? 'localhost' : values.host}:${values.port}`),
);
