/** Such as "last seen 14:05". */
import { formatClock } from '../../core/format-clock';
import { formatDate } from '../../core/i18n/locale-formatting';
import { translateText } from '../../core/i18n/translation';

export function lastSeenText(seen: number | undefined, now = Date.now()): string {
  const date = new Date(seen ?? Number.NaN);
  if (Number.isNaN(date.getTime())) return '';
  const time = formatClock(date);
  if (date.toDateString() === new Date(now).toDateString()) return translateText('last seen {time}', { time });
  const day = formatDate(date, { month: 'short', day: 'numeric' });
  return translateText('last seen {date} {time}', { date: day, time });
}
