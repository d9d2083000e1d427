/** Finds the speed at which a receiver on a cable talks, by listening at one after the other. */
import { errorText } from '../../core/error-text';
import { wait } from '../../core/timing';
import type { GnssTransport } from './gnss-transport';
import { createNmeaDecoder } from './nmea-decoder';

/** The likeliest first. */
const usualRates = [9600, 38_400, 4800, 19_200, 57_600, 115_200];
/** Receivers tell their position each second. */
const listeningTime = 2500;

type Probe = { sentences: number; bytes: number };
export type BaudProgress = { rate: number; index: number; total: number };
export type BaudDetection = {
  /** `garbage`: something talks there, but no receiver. */
  outcome: 'found' | 'garbage' | 'silent';
  rate: number | null;
  tried: (Probe & { rate: number; error?: string })[];
};

/** Fails when the port can't be opened. */
export async function probeBaudRate(transport: GnssTransport): Promise<Probe> {
  const decoder = createNmeaDecoder();
  const heard = { sentences: 0, bytes: 0 };
  transport.onData((text) => {
    heard.bytes += text.length;
    heard.sentences += decoder.push(text).length;
  });
  await transport.open();
  await wait(listeningTime);
  await transport.close();
  return heard;
}

export async function detectBaudRate(
  probe: (rate: number) => Promise<Probe>,
  rates = usualRates,
  onProgress?: (progress: BaudProgress) => void,
): Promise<BaudDetection> {
  const tried: BaudDetection['tried'] = [];
  for (const [index, rate] of rates.entries()) {
    onProgress?.({ rate, index, total: rates.length });
    try {
      tried.push({ rate, ...(await probe(rate)) });
    } catch (error) {
      tried.push({ rate, sentences: 0, bytes: 0, error: errorText(error) });
    }
    if (tried[index].sentences > 0) return { outcome: 'found', rate, tried };
  }
  return { outcome: tried.some(({ bytes }) => bytes > 0) ? 'garbage' : 'silent', rate: null, tried };
}
