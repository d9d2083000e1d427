/** What a file of points holds, and its checksum, which tells whether it was changed since. */
import { markForTranslation } from '../../core/i18n/translation';
import { isRecord } from '../../core/is-record';
import { isOverpassStyle, type OverpassStyleKey, type PoiFeature } from './overpass-styles';

export const poiFormat = 'quarlith-pois';

/** Nothing about it is certain: it comes from files and from earlier versions. */
export type StyleRecord = { boxes?: unknown; features?: unknown };
export type PoiData = Record<string, StyleRecord | null>;

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** The data text in pieces, which are the same for the same data: the checksum is made of them. */
function* poiDataChunks(data: PoiData): Generator<string> {
  yield '{';
  for (const [index, [style, record]] of Object.entries(data).entries()) {
    yield `${index > 0 ? ',' : ''}${JSON.stringify(style)}:{"boxes":${JSON.stringify(listOf(record?.boxes))},"features":[`;
    for (const [place, feature] of listOf(record?.features).entries()) {
      yield (place > 0 ? ',' : '') + JSON.stringify(feature);
    }
    yield ']}';
  }
  yield '}';
}

const longText = 1_000_000; // characters

/** Browsers take long over many small pieces, and can't make one text of all. */
export function writeData(data: PoiData): Blob {
  const texts: string[] = [];
  let text = '';
  for (const chunk of poiDataChunks(data)) {
    text += chunk;
    if (text.length < longText) continue;
    texts.push(text);
    text = '';
  }
  return new Blob([...texts, text]);
}

/** As hexadecimal digits; null where the browser can't tell. */
export async function poiDataChecksum(text: Blob): Promise<string | null> {
  try {
    const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', await text.arrayBuffer()));
    return [...digest].map((byte) => byte.toString(16).padStart(2, '0')).join('');
  } catch (error) {
    console.warn('[poi checksum]', error);
    return null;
  }
}

/** True also for a file without a checksum, and where the browser can't make one. */
export async function verifyPoiChecksum(file: unknown): Promise<boolean> {
  if (!isRecord(file) || typeof file.checksum !== 'string') return true;
  const checksum = await poiDataChecksum(writeData((isRecord(file.data) ? file.data : {}) as PoiData));
  return checksum === null || [checksum, `sha256:${checksum}`].includes(file.checksum);
}

/** A file without a format is the data alone. */
export function unwrapPoiFile(file: unknown): object {
  const data = isRecord(file) && file.format === poiFormat ? file.data : file;
  if (!isRecord(data)) throw new Error(markForTranslation('not a QUARLITH POI file'));
  return data;
}

const outdoorKinds: [kind: string, style: OverpassStyleKey][] = [
  ['peak', 'peaks'],
  ['fishing', 'fishing'],
  ['boat', 'boatlaunches'],
];

/** The records of known styles. Three styles were one once, `outdoorpois`: it gives each a second record. */
export function listStyleRecords(data: object): [style: OverpassStyleKey, record: StyleRecord][] {
  const records = Object.entries(data).filter(
    (entry): entry is [OverpassStyleKey, StyleRecord] =>
      isOverpassStyle(entry[0]) && typeof entry[1] === 'object' && entry[1] !== null,
  );
  const { outdoorpois } = data as { outdoorpois?: StyleRecord | null };
  const all = Array.isArray(outdoorpois?.features) ? (outdoorpois.features as (PoiFeature | null)[]) : [];
  for (const [kind, style] of outdoorKinds) {
    const features = all.filter(
      (feature) => feature?.properties && 'kind' in feature.properties && feature.properties.kind === kind,
    );
    const boxes = records.some(([known]) => known === style) ? [] : outdoorpois?.boxes;
    if (features.length > 0) records.push([style, { boxes, features }]);
  }
  return records;
}
