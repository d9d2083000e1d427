/** Makes map items of recordings, also of those that a closed or killed page has left. */
import { attempt, recordError } from '../../core/error-log';
import { formatDate } from '../../core/i18n/locale-formatting';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { commitChange } from '../../objects/store/local-changes';
import type { NewMapObject, ObjectId } from '../../objects/store/map-object';
import { createMapObject, findObject } from '../../objects/store/object-store';
import { loadMapItems } from '../../objects/store/persistence';
import { itemTombstones } from '../../objects/store/tombstones';
import { showToast } from '../../ui/toasts';
import { type Recording, silenceNotes, summaryText } from './recording';
import { forgetRecording, holdRecording, listRecordings, readRecording } from './recording-log';

export const trackColor = '#ef4444';

const state = moduleState(() => ({ awaited: new Set<ObjectId>() }));

function makeTrack(recording: Recording, endedAt: number): NewMapObject {
  const { id, startedAt, points } = recording;
  const date = formatDate(startedAt, { dateStyle: 'short' });
  const time = formatDate(startedAt, { hour: '2-digit', minute: '2-digit' });
  const desc = silenceNotes(recording, endedAt);
  return {
    id,
    type: 'track',
    name: `Track ${date} ${time}`,
    ...(desc && { desc }),
    color: trackColor,
    latlngs: points.map(({ lat, lng }) => ({ lat, lng })),
    startedAt,
    endedAt,
  };
}

/** Two points or more become a track. Until the device has it, the recording stays there for the next start. */
export async function saveTrack(recording: Recording, endedAt: number): Promise<boolean> {
  const { id } = recording;
  // It can be there already, or have been deleted, when the page ended before it could forget the recording.
  if (recording.points.length >= 2 && itemTombstones.get(id) === null) {
    const track = findObject(id) ?? createMapObject(makeTrack(recording, endedAt));
    if (!(await commitChange({ changed: [track] }))) {
      const message = translateText(
        'Track NOT saved to storage · {summary} — export it now (Menu ▸ Map Items) before closing the app.',
        { summary: summaryText(recording, endedAt) },
      );
      showToast(message, { type: 'error', duration: 12_000 });
      return false;
    }
  }
  await forgetRecording(id).catch((error) => recordError(error, 'track/forget', 'warn')); // the next start does
  return true;
}

/** Saves what was recorded until the page ended, and says so. */
export async function saveLeftTrack(recording: Recording): Promise<void> {
  const { id, points } = recording;
  const isNew = points.length >= 2 && !findObject(id) && itemTombstones.get(id) === null;
  if (!(await saveTrack(recording, points.at(-1)?.time ?? recording.startedAt)) || !isNew) return;
  const message = translateText(
    'A track recording was interrupted. What was recorded until then is saved as “{name}” in your map items.',
    { name: findObject(id)?.name },
  );
  showToast(message, { type: 'warn', duration: 12_000 });
}

/** Takes over what other pages have left; from tabs that still record, as soon as they end without a track. */
export async function saveLeftTracks(): Promise<void> {
  await loadMapItems();
  for (const id of await listRecordings()) {
    if (state.awaited.has(id)) continue;
    state.awaited.add(id);
    void attempt('track/left', () =>
      holdRecording(id, async () => {
        const recording = await readRecording(id);
        if (recording) await saveLeftTrack(recording);
      }),
    ).finally(() => state.awaited.delete(id));
  }
}
