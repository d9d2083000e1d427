/** What is said of a position that the user may have left since. */
import { formatDate } from '../../core/i18n/locale-formatting';
import { translateText } from '../../core/i18n/translation';
import { showToast } from '../../ui/toasts';

/** For texts that others read later. */
export const positionTimeText = (time: number): string =>
  translateText('Position from {time}', { time: formatDate(time, { dateStyle: 'medium', timeStyle: 'short' }) });

/** `what` was placed there, such as a "Marker". The age is in milliseconds. */
export function warnOfOldPosition(age: number, what: string): void {
  const message = translateText(
    '{what} placed from a position recorded {when} ago — there is no current GPS fix. Move it if you have walked since.',
    { what, when: `${Math.round(age / 60_000)} min` },
  );
  showToast(message, { type: 'warn', duration: 9000 });
}
