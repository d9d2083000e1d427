import { formatClock } from './format-clock';
import { formatDate } from './i18n/locale-formatting';

/** The time of day, after the weekday when it wasn't today. */
export function formatRecentTime(time: number, now = Date.now()): string {
  const date = new Date(time);
  const clock = formatClock(date);
  const isToday = date.toDateString() === new Date(now).toDateString();
  return isToday ? clock : `${formatDate(date, { weekday: 'short' })} ${clock}`;
}
