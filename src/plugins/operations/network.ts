/** Requests and sockets of plugins. */
import { encodeBase64, encodeBase64Now } from '../../core/base64';
import { insecureLinkNotice } from '../../core/insecure-links';
import { anySignal } from '../../core/older-browsers';
import { BESIDE_WORKER } from '../../core/tile-caches';
import type { Kind } from '../engine/holdings';
import type { Operation, PluginArguments, PluginRuntime } from '../engine/runtime';
import { readBody } from '../read-body';
import { checkNetworkAddress, denyRefused, isInDesktopShell } from './addresses';
import { argBool, argCallbackId, argList, argRecord, pluginArgNumber, pluginArgString } from './arguments';

/** In milliseconds. */
const leastPatience = 1000;

function readRequest(plugin: PluginRuntime, args: PluginArguments): RequestInit {
  const headers = Object.entries(argRecord(args, 'headers')).map(([name, value]) => [name, String(value)]);
  const hasType = headers.some(([name]) => name.toLowerCase() === 'content-type');
  if (argBool(args, 'json') && !hasType) headers.push(['Content-Type', 'application/json']);
  const method = pluginArgString(args, 'method', 'GET').toUpperCase();
  const onlyReads = method === 'GET' || method === 'HEAD';
  return {
    method,
    headers: headers as [string, string][],
    body: typeof args.body === 'string' && !onlyReads ? args.body : undefined,
    // Whoever answers could send the request on to the shell, which would do as it says.
    redirect: onlyReads || !isInDesktopShell(plugin) ? 'follow' : 'manual',
  };
}

async function request(plugin: PluginRuntime, address: URL, args: PluginArguments, ended: AbortSignal) {
  const patience = AbortSignal.timeout(Math.max(pluginArgNumber(args, 'timeout', 30_000), leastPatience));
  const fetch = plugin.host.fetch ?? globalThis.fetch;
  try {
    // Past the service worker, which would keep the answer, and give an old one out as new.
    const response = await fetch(address.href.replace(/#.*/, '') + BESIDE_WORKER, {
      ...readRequest(plugin, args),
      credentials: 'omit',
      cache: 'no-store',
      signal: anySignal(ended, patience),
    });
    if (response.type === 'opaqueredirect') throw new Error('only GET and HEAD follow a redirect here');
    const url = response.url.replace(/#.*/, '') || address.href;
    denyRefused(plugin, new URL(url), 'net.fetch'); // it can have been sent on
    const bytes = await readBody(response);
    const result = { status: response.status, url, headers: Object.fromEntries(response.headers) };
    return argBool(args, 'binary')
      ? { ...result, text: '', base64: await encodeBase64(bytes) }
      : { ...result, text: new TextDecoder().decode(bytes) };
  } catch (error) {
    if (patience.aborted) throw new Error('the request timed out');
    throw insecureLinkNotice(address.href) ? new Error('a secure page reaches https addresses only') : error;
  }
}

function endSocket(socket: WebSocket): void {
  socket.onopen = socket.onmessage = socket.onerror = socket.onclose = null;
  socket.close();
}
const sockets: Kind<WebSocket> = { end: endSocket };

function connect(plugin: PluginRuntime, address: URL, args: PluginArguments): number {
  const Socket = plugin.host.WebSocket ?? globalThis.WebSocket;
  if (!Socket) throw new Error('this app cannot open sockets');
  const socket = new Socket(address, argList(args, 'protocols').map(String));
  socket.binaryType = 'arraybuffer';
  const id = plugin.held.add(sockets, socket);
  const fn = argCallbackId(args);
  const tell = (event: string, data: unknown): void => plugin.dispatch(fn, [event, data], 'socket');
  socket.onopen = () => tell('open', null);
  // At once, so that messages stay in their order
  socket.onmessage = ({ data }) =>
    tell('message', typeof data === 'string' ? data : encodeBase64Now(new Uint8Array(data)));
  socket.onerror = () => tell('error', 'the socket failed');
  socket.onclose = () => {
    plugin.held.take(sockets, id);
    tell('close', null);
  };
  return id;
}

const socketOf = (plugin: PluginRuntime, args: PluginArguments): WebSocket | undefined =>
  plugin.held.get(sockets, pluginArgNumber(args, 'id', 0));

export const networkOperations: Record<string, Operation> = {
  'net.fetch'(plugin, args) {
    const address = checkNetworkAddress(plugin, pluginArgString(args, 'url'), 'net.fetch', 'http');
    return plugin.answer(args, (ended) => request(plugin, address, args, ended));
  },
  'net.socket': (plugin, args) =>
    connect(plugin, checkNetworkAddress(plugin, pluginArgString(args, 'url'), 'net.socket', 'ws'), args),
  'socket.send'(plugin, args) {
    const socket = socketOf(plugin, args);
    if (socket?.readyState !== 1) throw new Error('the socket is not open');
    socket.send(pluginArgString(args, 'text'));
    return true;
  },
  'socket.close': (plugin, args) => socketOf(plugin, args)?.close(),
};
