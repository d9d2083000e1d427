/** The addresses of relays and bridges, as people type them. */
import { markForTranslation } from '../../core/i18n/translation';
import { parseUrl } from '../../core/older-browsers';

const ownHosts = ['localhost', '127.0.0.1', '[::1]', '::1'];

/** No other device reaches such an address. */
export const isOnThisDevice = (address: string): boolean => ownHosts.includes(new URL(address).hostname);

/** A browser lets pages from the internet open nothing unencrypted. Those of this device may. */
export const canOpenLanConnections = (
  { protocol, hostname }: Pick<Location, 'protocol' | 'hostname'> = globalThis.location,
): boolean => protocol !== 'https:' || ownHosts.includes(hostname);

/** Where each kind of bridge listens when its address names no port. */
export const bridgePorts = { relay: 8080, atak: 4243, tak: 8090, drone: 5760 };

/** Those behind a web server that adds the encryption, which has the usual port of the web. */
const behindWebServer = ['relay', 'drone'];

/** Makes `ws://192.168.1.100:8080` of `192.168.1.100`. Throws the reason when this page can't open the address. */
export function readLinkAddress(
  typed: string,
  kind: keyof typeof bridgePorts,
  page: Pick<Location, 'protocol' | 'hostname'> | undefined = globalThis.location,
): string {
  const [, secure = '', authority = '', rest = ''] =
    typed.trim().match(/^(?:(?:ws|http)(s?):\/\/)?([^/?#]*)(.*)$/i) ?? [];
  const protocol = secure ? 'wss' : 'ws';
  const isComplete = /:\d+$/.test(authority) || (secure && behindWebServer.includes(kind));
  const address = `${protocol}://${authority}${isComplete ? '' : `:${bridgePorts[kind]}`}${rest}`;
  if (authority.endsWith(':') || address.includes('#') || !parseUrl(address)) {
    throw new Error(markForTranslation('the address is invalid; it has the form 192.168.1.100:8080'));
  }
  if (protocol === 'ws' && page && !canOpenLanConnections(page) && !isOnThisDevice(address)) {
    throw new Error(
      markForTranslation(
        'A browser cannot open a plain ws:// connection from a secure page. Put your relay behind TLS and use wss://, or use the desktop or Android app.',
      ),
    );
  }
  return address;
}
