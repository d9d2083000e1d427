/** Runs one of the programs in `tools` on a free port, for tests in Node. */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';

export async function findFreePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  server.close();
  await once(server, 'close');
  return port;
}

/** Resolves when it says that it runs. */
export async function startTool(name: string, port: number): Promise<ChildProcess> {
  const tool = spawn(process.execPath, [`tools/${name}.mjs`, String(port)], { stdio: ['ignore', 'pipe', 'inherit'] });
  await once(tool.stdout, 'data');
  return tool;
}

export async function stopTool(tool: ChildProcess): Promise<void> {
  if (tool.exitCode !== null || tool.signalCode !== null) return;
  tool.kill();
  await once(tool, 'exit');
}
