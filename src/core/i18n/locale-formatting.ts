/**
 * Numbers and dates in the language of the page. Always with English as second choice: browsers lack some of our
 * languages and would show the month names of the device's own.
 */
import { currentLocale } from './catalogs';

export const formatNumber = (value: number, options?: Intl.NumberFormatOptions): string =>
  new Intl.NumberFormat([currentLocale(), 'en'], options).format(value);

export const formatDate = (date: Date | number, options?: Intl.DateTimeFormatOptions): string =>
  new Intl.DateTimeFormat([currentLocale(), 'en'], options).format(date);
