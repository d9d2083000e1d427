// Brings what TAK devices and detectors send on this network to the app: `npm run atak-bridge` on a computer that hears
// them. Optional: a port, as in `npm run atak-bridge -- 4244`.
import { createSocket } from 'node:dgram';
import { networkInterfaces } from 'node:os';
import { WebSocketServer } from 'ws';

const port = Number(process.argv[2] ?? 4243);
/** Where TAK devices tell their position and what they have drawn, and where they chat. */
const groups = [
  { address: '239.2.3.1', port: 6969 },
  { address: '224.10.10.1', port: 17012 },
];

const addresses = Object.values(networkInterfaces())
  .flat()
  .filter(({ family }) => family === 'IPv4')
  .map(({ address }) => address);

const bridge = new WebSocketServer({ port, maxPayload: 1024 * 1024 });
bridge.on('connection', (app) => app.on('error', () => app.terminate()));

for (const group of groups) {
  const socket = createSocket({ type: 'udp4', reuseAddr: true });
  socket.on('message', (event) => {
    for (const app of bridge.clients) if (app.readyState === 1) app.send(event, { binary: true });
  });
  socket.on('error', (error) => console.error(`${group.address}:${group.port}: ${error.message}`));
  socket.bind(group.port, () => {
    for (const address of addresses) {
      try {
        socket.addMembership(group.address, address);
      } catch (error) {
        console.error(`${group.address} can't be heard on ${address}: ${error.message}`);
      }
    }
  });
}

bridge.on('error', (error) => {
  console.error(
    error.code === 'EADDRINUSE' ? `Port ${port} is in use. Choose another: npm run atak-bridge -- 4244` : error,
  );
  process.exit(1);
});
bridge.on('listening', () => {
  console.log('The bridge runs. Its address for the app:');
  for (const address of addresses) console.log(`  ws://${address}:${port}`);
});
