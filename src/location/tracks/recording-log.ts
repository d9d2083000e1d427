/**
 * Keeps recordings on the device until the map items have their tracks. Each point is written as it comes, so that a
 * killed page loses none. Points are stored in chunks: a day's track isn't written anew with each of them.
 */
import { recordError } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { partingStore } from '../../core/storage/key-value-store';
import { saveMakingRoom } from '../../core/storage/make-room';
import { clearUnsaved, markUnsaved } from '../../core/storage/unsaved';
import type { ObjectId } from '../../objects/store/map-object';
import type { Recording } from './recording';

type Chunk = Pick<Recording, 'startedAt' | 'points'> & Partial<Pick<Recording, 'clockLead'>>;

const prefix = 'quarlith_recording.';
const chunkSize = 100;

const keyOf = (id: ObjectId, chunk: number | string = ''): string => `${prefix}${id}/${chunk}`;

const state = moduleState(() => ({
  isDue: false,
  lastWrite: Promise.resolve(),
  /** How many points of the recording are stored. */
  stored: { id: 0 as ObjectId, count: 0 },
}));

/** To be called after each point; those that come together, or while others are written, are written together. */
export function logPoints(recording: Recording): void {
  if (state.isDue) return;
  state.isDue = true;
  state.lastWrite = state.lastWrite.then(() => {
    state.isDue = false;
    return writePoints(recording);
  });
}

async function writePoints(recording: Recording): Promise<void> {
  const { id, startedAt, clockLead } = recording;
  const points = [...recording.points];
  const storedCount = state.stored.id === id ? state.stored.count : 0;
  try {
    for (let start = storedCount - (storedCount % chunkSize); start < points.length; start += chunkSize) {
      const chunk: Chunk = { startedAt, clockLead, points: points.slice(start, start + chunkSize) };
      await saveMakingRoom(() => partingStore.setItem(keyOf(id, start / chunkSize), chunk));
    }
    const isWhole = keysOf(await partingStore.keys(), id).length >= Math.ceil(points.length / chunkSize);
    state.stored = { id, count: isWhole ? points.length : 0 }; // a browser that runs out of space can drop the store
    clearUnsaved('recording');
  } catch (error) {
    recordError(error, 'track/log');
    const message = translateText(
      '⚠ Your track is being recorded, but this device can’t store it — its storage may be full. Stop the recording before you close the app.',
    );
    markUnsaved('recording', message, () => writePoints(recording));
  }
}

const keysOf = (keys: readonly string[], id: ObjectId): string[] => keys.filter((key) => key.startsWith(keyOf(id)));

export async function forgetRecording(id: ObjectId): Promise<void> {
  await state.lastWrite; // or it would bring the recording back
  clearUnsaved('recording');
  await partingStore.runStep(async (step) => Promise.all(keysOf(await step.keys(), id).map(step.remove)));
}

/** Of every recording that has no track yet, also of those that run in other tabs. */
export async function listRecordings(): Promise<ObjectId[]> {
  const keys = (await partingStore.keys()).filter((key) => key.startsWith(prefix));
  return [...new Set(keys.map((key) => Number(key.slice(prefix.length).split('/')[0])))].sort((a, b) => a - b);
}

/** Null when it has become a track meanwhile. */
export async function readRecording(id: ObjectId): Promise<Recording | null> {
  const numberOf = (key: string): number => Number(key.split('/')[1]);
  const keys = keysOf(await partingStore.keys(), id).sort((a, b) => numberOf(a) - numberOf(b));
  const stored = await Promise.all(keys.map((key) => partingStore.getItem<Chunk>(key)));
  const chunks = stored.flatMap((chunk) => (Array.isArray(chunk?.points) ? chunk : []));
  if (chunks.length === 0) return null;
  const [{ startedAt }] = chunks;
  return { id, startedAt, clockLead: chunks.at(-1)?.clockLead ?? 0, points: chunks.flatMap(({ points }) => points) };
}

/**
 * Runs `work` while no tab records or saves this recording. The lock of a closed or killed tab is free at once.
 */
export const holdRecording = <Result>(id: ObjectId, work: () => Promise<Result>): Promise<Result> =>
  navigator.locks.request(keyOf(id), work);
