/** The settings of the tiles that are kept because they were seen. */

import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import type { MessageToPage, MessageToWorker } from '../../core/tile-caches';
import { qConfirm } from '../../ui/dialogs';
import { showToast } from '../../ui/toasts';
import { clearTileUseIndex, hasSavedTiles } from './tile-use-index';
import { clearWorldWarmRecord } from './world-warm-up';

/** Where the answer about the size will come: a newer question leaves the older one unanswered. */
const state = moduleState(() => ({ sizeAnswer: null as MessagePort | null }));

/** Only secure pages have service workers, and this page may be older than its own. */
const tileWorker = (): ServiceWorker | null | undefined => navigator.serviceWorker?.controller;

const refuse = (): void => showToast(translateText('Offline cache not ready'), { type: 'warn' });

/** `onAnswer` gets each answer until it has returned true. */
function askWorker(
  worker: ServiceWorker,
  question: MessageToWorker,
  onAnswer: (answer: MessageToPage) => boolean,
): MessagePort {
  const { port1: answers, port2 } = new MessageChannel();
  answers.onmessage = ({ data }: MessageEvent<MessageToPage>) => {
    if (onAnswer(data)) answers.close();
  };
  worker.postMessage(question, [port2]);
  return answers;
}

export async function clearTileCache(): Promise<void> {
  const question = [
    translateText('Clear all cached map tiles? Your saved objects are not affected.'),
    ...((await hasSavedTiles())
      ? [translateText('Map views and overlays that you have saved for offline use are deleted too.')]
      : []),
  ].join('\n\n');
  const title = translateText('Clear tile cache');
  if (!(await qConfirm(question, { title, danger: true, okLabel: translateText('Clear cache') }))) return;
  const worker = tileWorker();
  if (!worker) return refuse();
  askWorker(worker, { type: 'CLEAR_TILE_CACHE' }, ({ type }) => {
    if (type !== 'CLEAR_DONE') return false;
    showCacheSize();
    return true;
  });
  clearWorldWarmRecord();
  await clearTileUseIndex();
  showToast(translateText('Tile cache cleared'));
}

export function refreshCacheSize(): void {
  if (!showCacheSize()) refuse();
}

/** Without an answer the text stays as it was. False when there is no service worker to ask. */
export function showCacheSize(): boolean {
  const worker = tileWorker();
  if (!worker) return false;
  state.sizeAnswer?.close();
  state.sizeAnswer = askWorker(worker, { type: 'GET_TILE_CACHE_SIZE' }, (answer) => {
    if (answer.type !== 'TILE_CACHE_SIZE') return false;
    const text = document.getElementById('tileCacheSize');
    if (text) {
      delete text.dataset.i18n; // or a change of the language would bring the first text back
      text.textContent = translateText('{mb} MB cached', { mb: (answer.bytes / 1_048_576).toFixed(1) });
    }
    return true;
  });
  return true;
}
