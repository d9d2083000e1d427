/**
 * Numbers and dates in the language of the page. Always with a second choice: browsers lack some of our languages and
 * would take the device's own.
 */
import { currentLocale } from './catalogs';

/** English words with 25/12/2026, 17:05 and 1.234,5: the languages that browsers lack are European. */
const secondChoice = 'en-DE';

export const formatNumber = (value: number, options?: Intl.NumberFormatOptions): string =>
  new Intl.NumberFormat([currentLocale(), secondChoice], options).format(value);

/** The language alone doesn't tell how a date is written: 25/12 in Britain is 12/25 in America. */
export const formatDate = (date: Date | number, options?: Intl.DateTimeFormatOptions): string =>
  new Intl.DateTimeFormat([...regionalTags(), currentLocale(), secondChoice], options).format(date);

/** What the browser prefers in the language of the page. */
const regionalTags = (): string[] =>
  (globalThis.navigator?.languages ?? []).filter((tag) => tag.startsWith(`${currentLocale()}-`)).slice(0, 1);

/** The time of day, in 12 or 24 hours as the language has it. */
export const formatTime = (date: Date | number | null): string =>
  date === null ? '—' : formatDate(date, { hour: '2-digit', minute: '2-digit' });
