/** A map as the texts of one or several codes, and back. Codes can be read in any order. */
import { joinBytes } from '../../archives/join-bytes';
import { translateText } from '../../core/i18n/translation';
import type { AnySnapshot } from '../saved-maps/snapshot';
import { base45Encode, decodeBase45 } from './base45';
import { buildCompactMap, expandCompactMap, validateMapPayload } from './compact-map';

const longestSingle = 3000;
const sliceLength = 1100;
const mostFrames = 999;
const mostBytes = 1_500_000;
const idCharacters = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ';

type QrFrame = { id: string; seq: number; total: number; payload: string };

const threeDigits = (value: number): string => String(value).padStart(3, '0');

/** What another device would refuse is refused here. */
export async function encodeMapQrFrames(snapshot: AnySnapshot): Promise<string[]> {
  const record = buildCompactMap(snapshot);
  validateMapPayload(expandCompactMap(record));
  const bytes = new TextEncoder().encode(JSON.stringify(record));
  if (bytes.length > mostBytes) throw tooLarge();
  const { zlibSync } = await import('fflate');
  return cutIntoFrames(base45Encode(zlibSync(bytes, { level: 9 })));
}

const tooLarge = (): Error => new Error(translateText('Map is too large to share by QR code'));

export function cutIntoFrames(text: string): string[] {
  const size = text.length <= longestSingle ? longestSingle : sliceLength;
  const total = Math.ceil(text.length / size);
  if (total > mostFrames) throw tooLarge();
  const id = [...crypto.getRandomValues(new Uint8Array(4))].map((byte) => idCharacters[byte % 36]).join('');
  return Array.from({ length: total }, (_, index) =>
    ['QM1', id, threeDigits(index + 1), threeDigits(total), text.slice(index * size, (index + 1) * size)].join(':'),
  );
}

export function parseQrFrame(text: string): QrFrame | undefined {
  const [, id, seq, total, payload] = /^QM1:([0-9A-Z]{4}):(\d{3}):(\d{3}):(.*)$/s.exec(text) ?? [];
  const frame = { id, seq: Number(seq), total: Number(total), payload };
  return frame.seq >= 1 && frame.seq <= frame.total ? frame : undefined;
}

async function inflate(bytes: Uint8Array<ArrayBuffer>): Promise<Uint8Array> {
  const output = new Blob([bytes]).stream().pipeThrough(new DecompressionStream('deflate')).getReader();
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  let length = 0;
  for (let chunk = await output.read(); !chunk.done; chunk = await output.read()) {
    length += chunk.value.length;
    if (length > mostBytes) {
      output.cancel().catch(() => {}); // ends the unpacking
      throw new Error(translateText('Map payload is too large'));
    }
    chunks.push(chunk.value);
  }
  return joinBytes(chunks);
}

export async function decodeMapPayload(text: string): Promise<AnySnapshot> {
  const json = new TextDecoder().decode(await inflate(decodeBase45(text)));
  return validateMapPayload(expandCompactMap(JSON.parse(json)));
}

/** Collects the codes of one map: the first that is added says which. */
export function createQrFrameAssembler() {
  const payloads = new Map<number, string>();
  let first: QrFrame | undefined;
  const isComplete = (): boolean => payloads.size === first?.total;
  return {
    get count(): number {
      return payloads.size;
    },
    get total(): number | null {
      return first?.total ?? null;
    },
    /** Tells whether the text is a part of the map. */
    add(text: string): boolean {
      const frame = parseQrFrame(text);
      first ??= frame;
      if (!frame || frame.id !== first?.id || frame.total !== first.total) return false;
      payloads.set(frame.seq, frame.payload);
      return true;
    },
    isComplete,
    async result(): Promise<AnySnapshot> {
      if (!isComplete()) throw new Error(translateText('Scan incomplete — keep the camera on the code'));
      const parts = [...payloads].sort(([one], [other]) => one - other);
      return decodeMapPayload(parts.map(([, payload]) => payload).join(''));
    },
  };
}
