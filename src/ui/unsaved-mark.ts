/** The mark that something isn't saved: a press on it tells what and why. */
import { translateText } from '../core/i18n/translation';
import { retrySaves, unsavedMessages } from '../core/storage/unsaved';
import { pageAction } from './page-actions';
import './unsaved-mark.css';

const confirm = pageAction<[question: string, options: { title: string; okLabel: string }], boolean>('qConfirm');

async function explain(): Promise<void> {
  const options = { title: translateText('⚠ Not saved'), okLabel: translateText('Try again') };
  if (await confirm(unsavedMessages().join('\n\n'), options)) retrySaves();
}

export function drawUnsavedMark(isShown: boolean): void {
  const mark = document.getElementById('qUnsavedMark');
  if (!isShown) mark?.remove();
  if (!isShown || mark) return;
  const button = Object.assign(document.createElement('button'), {
    id: 'qUnsavedMark',
    type: 'button',
    textContent: translateText('⚠ Not saved'),
    onclick: explain,
  });
  document.body.append(button);
}
