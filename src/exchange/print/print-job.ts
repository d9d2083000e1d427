/** What all prints share: one runs at a time, since each takes most of the memory that a phone has, and its PDF is saved. */

import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { saveOrShareFile } from '../../ui/save-file';
import { showToast } from '../../ui/toasts';
import type { MapGaps } from './map-on-page';

const state = moduleState(() => ({ isPrinting: false }));

export const isPrinting = (): boolean => state.isPrinting;

/** Undefined when another job is running, or when this one has failed, which the user is told. */
export async function runPrintJob<Result>(run: () => Promise<Result>): Promise<Result | undefined> {
  if (state.isPrinting) return undefined;
  state.isPrinting = true;
  try {
    return await run();
  } catch (error) {
    console.error('[print] export failed', error);
    recordError(error, 'print');
    showToast(translateText('Print failed: {error}', { error: errorText(error) }), { type: 'error', duration: 6000 });
    return undefined;
  } finally {
    state.isPrinting = false;
  }
}

/** With the letters, digits and marks that are safe in every file system. */
export const sheetFileName = (name: string, ending = ''): string =>
  `${name.replace(/[^\w.-]+/g, '_').slice(0, 48)}${ending}_${new Date().toISOString().slice(0, 10)}.pdf`;

/** False when the user has dismissed the share sheet. */
export async function saveSheet(pdf: Blob, fileName: string, dialogTitle: string): Promise<boolean> {
  const { method, error } = await saveOrShareFile(pdf, fileName, { mime: 'application/pdf', dialogTitle });
  if (method === 'error') throw new Error(error);
  return method !== 'cancelled';
}

/** Tells what is missing on the maps that were printed, and what else the job has left out. */
export function tellOfGaps(maps: readonly MapGaps[], leftOut?: string): void {
  const blankNote = translateText(
    'Note: no offline map tiles for this area at this scale — the basemap printed blank. Download this region (Layers ▸ Offline) or pick a smaller scale.',
  );
  const mapNotes = maps.flatMap(({ blank, warnings }) => (blank ? [blankNote, ...warnings] : warnings));
  const notes = [...new Set([leftOut, ...mapNotes])].filter(Boolean);
  if (notes.length > 0) showToast(notes.join('\n'), { type: 'warn', duration: 7000 * notes.length });
}
