/** Reads QR codes with the rear camera. */
import readerModule from 'zxing-wasm/reader/zxing_reader.wasm?url';
import { translateText } from '../../core/i18n/translation';
import type { AnySnapshot } from '../saved-maps/snapshot';
import { createQrFrameAssembler } from './map-frames';

/** Gives the text of the code that the camera sees, if there is one. */
type FrameReader = () => Promise<string | undefined>;

export async function hasCamera(): Promise<boolean> {
  try {
    return (await navigator.mediaDevices.enumerateDevices()).some(({ kind }) => kind === 'videoinput');
  } catch {
    return false; // pages that don't come over a secure connection have no list of devices
  }
}

/** Shows what the camera sees in the video element until the loop ends. */
export async function runCameraQrScan<Result>(
  video: HTMLVideoElement,
  loop: (readFrame: FrameReader) => Promise<Result>,
): Promise<Result> {
  const stream = await navigator.mediaDevices.getUserMedia({
    audio: false,
    video: { facingMode: 'environment', width: { ideal: 1280 }, height: { ideal: 720 } },
  });
  try {
    video.srcObject = stream;
    await video.play();
    return await loop(await createFrameReader(video, stream));
  } finally {
    for (const track of stream.getTracks()) track.stop();
    video.srcObject = null;
  }
}

async function createFrameReader(video: HTMLVideoElement, stream: MediaStream): Promise<FrameReader> {
  const { prepareZXingModule, readBarcodes } = await import('zxing-wasm/reader');
  await prepareZXingModule({ overrides: { locateFile: () => readerModule }, fireImmediately: true });
  const picture = document.createElement('canvas').getContext('2d', { willReadFrequently: true });
  return async () => {
    await new Promise(requestAnimationFrame);
    if (!stream.active) throw new Error(translateText('The camera has stopped'));
    const { videoWidth: width, videoHeight: height } = video;
    if (!picture || !width) return undefined;
    if (picture.canvas.width !== width || picture.canvas.height !== height)
      Object.assign(picture.canvas, { width, height });
    picture.drawImage(video, 0, 0);
    const pixels = picture.getImageData(0, 0, width, height);
    const codes = await readBarcodes(pixels, {
      formats: ['QRCode'],
      tryHarder: false,
      maxNumberOfSymbols: 1,
      textMode: 'Plain',
    }).catch(() => []); // the next picture may be better
    return codes[0]?.text;
  };
}

const scanUntil = <Result>(
  video: HTMLVideoElement,
  signal: AbortSignal,
  take: (text: string) => Promise<Result | undefined> | Result | undefined,
): Promise<Result> =>
  runCameraQrScan(video, async (readFrame) => {
    while (!signal.aborted) {
      const text = await readFrame();
      const result = text && !signal.aborted ? await take(text) : undefined;
      if (result !== undefined) return result as Result;
    }
    throw new Error(translateText('Scan canceled'));
  });

/** Reads a map from all its codes. */
export function scanMapQrCodes(
  video: HTMLVideoElement,
  signal: AbortSignal,
  onProgress: (count: number, total: number) => void,
): Promise<AnySnapshot> {
  const assembler = createQrFrameAssembler();
  return scanUntil(video, signal, (text) => {
    if (assembler.add(text)) onProgress(assembler.count, assembler.total ?? 0);
    return assembler.isComplete() ? assembler.result() : undefined;
  });
}

/** Reads the first code that is accepted. */
export const scanOneQrCode = (
  video: HTMLVideoElement,
  signal: AbortSignal,
  accept: (text: string) => boolean = () => true,
): Promise<string> => scanUntil(video, signal, (text) => (accept(text) ? text : undefined));
