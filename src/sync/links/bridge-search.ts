/** Finds a bridge or relay on the local network: where one may listen, a socket is tried, and the first that opens wins. */
import { errorText } from '../../core/error-text';
import { wait } from '../../core/timing';
import { bridgePorts, canOpenLanConnections } from './link-address';

const gatheringTime = 1200; // ms
const probingTime = 2500; // ms

/** Of the computers that are a team's hotspot and its bridge at once. */
const hotspotGateways = ['192.168.4.1', '10.42.0.1', '192.168.50.1', '172.24.1.1'];

/** Null for what is no address, this device, or a gateway itself. */
export function gatewayGuess(address: string): string | null {
  const parts = address.split('.');
  const isAddress = parts.length === 4 && parts.every((part) => /^\d{1,3}$/.test(part) && Number(part) <= 255);
  const [first, last] = [Number(parts[0]), Number(parts[3])];
  return isAddress && first !== 127 && last !== 1 ? [...parts.slice(0, 3), 1].join('.') : null;
}

type Places = { localIps?: readonly string[]; hostname?: string; port?: number };

export function buildBridgeCandidates({ localIps = [], hostname = '', port = bridgePorts.atak }: Places): string[] {
  const hosts = [
    ...localIps.map(gatewayGuess),
    hostname === 'localhost' ? '' : hostname,
    '127.0.0.1',
    ...hotspotGateways,
  ];
  return [...new Set(hosts.filter(Boolean))].map((host) => `ws://${host}:${port}`);
}

/** The addresses that this device has, as far as the browser tells them to a connection that leads nowhere. */
export async function gatherLocalAddresses({ timeoutMs = gatheringTime } = {}): Promise<string[]> {
  if (typeof globalThis.RTCPeerConnection !== 'function') return [];
  const found = new Set<string>();
  let connection: RTCPeerConnection | undefined;
  try {
    const open = new RTCPeerConnection();
    connection = open;
    const gathered = new Promise<void>((resolve) => {
      open.onicecandidate = ({ candidate }) => {
        if (!candidate) resolve();
        const [address] = candidate?.candidate.match(/\b\d{1,3}(\.\d{1,3}){3}\b/) ?? [];
        if (address && !address.startsWith('127.')) found.add(address);
      };
    });
    open.createDataChannel('probe');
    await open.setLocalDescription(await open.createOffer());
    await Promise.race([gathered, wait(timeoutMs)]);
  } catch (error) {
    console.warn('[link/discovery] ICE gathering failed:', errorText(error));
  }
  connection?.close();
  return [...found];
}

type Probing = { connect?: (url: string) => WebSocket; timeoutMs?: number };

/** Null when none has opened in time. */
export async function probeFirstOpen(
  urls: readonly string[],
  { connect = (url) => new WebSocket(url), timeoutMs = probingTime }: Probing = {},
): Promise<string | null> {
  const sockets: WebSocket[] = [];
  const openings = urls.map(
    (url) =>
      new Promise<string>((resolve) => {
        try {
          const socket = connect(url);
          socket.onopen = () => resolve(url);
          sockets.push(socket);
        } catch (error) {
          console.warn(`[link/discovery] ${url} rejected:`, errorText(error));
        }
      }),
  );
  if (sockets.length === 0) return null;
  const first = await Promise.race([...openings, wait(timeoutMs).then(() => null)]);
  for (const socket of sockets) socket.close();
  return first;
}

type Search = Probing & { port?: number; hostname?: string; origin?: Pick<Location, 'protocol' | 'hostname'> };

/** Resolves to a bridge's address. Null when there is none, or when this page may not look for one. */
export async function discoverBridge({
  origin = globalThis.location,
  hostname = origin.hostname,
  port,
  ...probing
}: Search = {}): Promise<string | null> {
  if (!canOpenLanConnections(origin)) return null;
  const localIps = await gatherLocalAddresses();
  return probeFirstOpen(buildBridgeCandidates({ localIps, hostname, port }), probing);
}
