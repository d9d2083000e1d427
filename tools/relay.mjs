// Passes each message of a team on to all its other members: `npm run relay` on a computer in the team's network.
// Optional: a port, as in `npm run relay -- 8081`.
import { networkInterfaces } from 'node:os';
import { WebSocketServer } from 'ws';

const wanted = Number(process.argv[2] ?? 8080);
const relay = new WebSocketServer({ port: wanted, maxPayload: 16 * 1024 * 1024 });

relay.on('connection', (member, { socket }) => {
  member.line = socket;
  member.on('error', () => member.terminate());
  member.on('message', (data, binary) => {
    for (const other of relay.clients) if (other !== member && other.readyState === 1) other.send(data, { binary });
  });
});

// Phones vanish without a word. What is sent to one that doesn't answer would pile up here. On a slow line the answer comes
// after all that waits there, so whatever arrives is a sign.
setInterval(() => {
  for (const member of relay.clients) {
    const { bytesRead } = member.line;
    if (bytesRead === member.heard) member.terminate();
    member.heard = bytesRead;
    member.ping();
  }
}, 30_000);

relay.on('error', (error) => {
  console.error(
    error.code === 'EADDRINUSE' ? `Port ${wanted} is in use. Choose another: npm run relay -- 8081` : error,
  );
  process.exit(1);
});
relay.on('listening', () => {
  const { port } = relay.address();
  const addresses = Object.values(networkInterfaces())
    .flat()
    .filter(({ family, internal }) => family === 'IPv4' && !internal);
  console.log(`The relay runs on port ${port}. Its address for the team:`);
  for (const { address } of addresses) console.log(`  ws://${address}:${port}`);
});
