/** Downloads an offline map from a link, straight into the saved archives. */
import type { ArchiveRecord } from '../../archives/archive-record';
import { formatBytes } from '../../core/format-bytes';
import { translateText } from '../../core/i18n/translation';
import { insecureLinkNotice } from '../../core/insecure-links';
import { anySignal } from '../../core/older-browsers';
import { limitSilence } from '../../core/silence-limit';
import { importPmtilesFile } from '../downloads/archive-import';
import { importMbtilesFile } from '../mbtiles/mbtiles';
import type { Work } from './archive-work';
import { describeConversion, hasRoomFor } from './import-map-file';

/** A server that is silent for this long has given up. */
const silenceLimit = 60_000; // ms

export const isMbtilesLink = (url: string): boolean => /\.mbtiles$/i.test(new URL(url).pathname);
export const isPmtilesLink = (url: string): boolean => /\.pmtiles$/i.test(new URL(url).pathname);

/** Null when the user would rather not start, for lack of room. */
export async function downloadArchiveFile(url: string, { stop, show }: Work): Promise<ArchiveRecord | null> {
  const silence = limitSilence(silenceLimit, () => new Error(translateText('the server stopped answering')));
  silence.begin();
  try {
    const response = await connect(url, anySignal(silence.signal, stop));
    if (!response.ok || !response.body) throw new Error(`HTTP ${response.status}`);
    const size = Number(response.headers.get('content-length')) || 0;
    silence.end(); // the server waits for the user
    if (!(await hasRoomFor({ name: fileNameOf(url), size }))) {
      void response.body.cancel();
      return null;
    }
    silence.begin();
    const v2 = size ? ` / ${formatBytes(size)}` : '';
    let received = 0;
    const file = silence.follow(response.body, ({ length }) => {
      received += length;
      show(translateText('Downloading… {v}{v2}', { v: formatBytes(received), v2 }));
    });
    return await importStream(url, size, file, { stop, show });
  } finally {
    silence.end();
  }
}

async function connect(url: string, signal: AbortSignal): Promise<Response> {
  try {
    return await fetch(url, { signal, cache: 'no-store', credentials: 'omit' });
  } catch (error) {
    const notice = insecureLinkNotice(url);
    throw notice && !signal.aborted ? new Error(notice) : error;
  }
}

async function importStream(
  url: string,
  size: number,
  stream: ReadableStream<Uint8Array<ArrayBuffer>>,
  { stop, show }: Work,
): Promise<ArchiveRecord> {
  if (!isMbtilesLink(url)) {
    const fileName = fileNameOf(url) || 'map.pmtiles';
    const source = { name: fileName, size, stream: () => stream };
    return importPmtilesFile(source, undefined, { name: fileName.replace(/\.pmtiles$/i, ''), stop });
  }
  const fileName = fileNameOf(url) || 'map.mbtiles';
  const file = new File([await new Response(stream).blob()], fileName); // the browser keeps large ones on the disk
  show(translateText('Converting MBTiles → PMTiles…'));
  const showConversion: Parameters<typeof importMbtilesFile>[1] = (progress) => {
    const text = describeConversion(progress);
    if (text) show(text);
  };
  return importMbtilesFile(file, showConversion, { name: fileName.replace(/\.mbtiles$/i, ''), stop });
}

/** The last part of the address, without query and fragment. */
function fileNameOf(url: string): string {
  const name = new URL(url).pathname.split('/').at(-1) ?? '';
  try {
    return decodeURIComponent(name);
  } catch {
    return name; // a percent sign that stands for itself
  }
}
