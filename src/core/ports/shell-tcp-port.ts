/** A connection to a device in the network. The desktop shell holds it, and the page has it through the shell's routes. */
import { decodeBase64, encodeBase64Now } from '../base64';
import { translateText } from '../i18n/translation';
import { type BytePort, createBytePort } from './byte-port';

type ShellAnswer = { ok?: boolean; id?: string | number; error?: string };

const answerTime = 20_000; // ms

async function askShell(operation: 'open' | 'write' | 'close', request: object): Promise<ShellAnswer> {
  const response = await fetch(`/__meshtastic/${operation}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(request),
    signal: AbortSignal.timeout(answerTime),
  });
  return response.json();
}

/** What the user reads when it fails: without the shell, when the device hangs up, and when it takes nothing any more. */
type Texts = { noShell: string; closed: string; lost: string };

export function createShellTcpPort(host: string, port: number, texts: Texts): BytePort {
  const label = `${host}:${port}`;
  return createBytePort({ label, hardware: label }, async (line) => {
    if (typeof EventSource === 'undefined') throw new Error(texts.noShell);
    const { ok, id, error } = await askShell('open', { host, port });
    if (!ok) throw new Error(error || translateText('Could not reach {host}:{port}.', { host, port }));
    line.onClose(() => askShell('close', { id }));
    const events = new EventSource(`/__meshtastic/events?id=${encodeURIComponent(String(id))}`);
    line.onClose(() => events.close());
    events.addEventListener('data', ({ data }) => line.receive(decodeBase64(data)));
    events.addEventListener('closed', ({ data }) => line.fail(new Error(data || texts.closed)));
    line.onWrite(async (bytes) => {
      const answer = await askShell('write', { id, data: encodeBase64Now(bytes) });
      if (!answer.ok) throw new Error(texts.lost);
    });
    return { label };
  });
}
