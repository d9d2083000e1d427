/** Colours of CoT events: signed numbers with alpha, red, green and blue in their bytes, written as text. */

const white = '-1';

/** A colour that isn't `#rgb` or `#rrggbb` becomes white. `alpha` is from 0 to 1. */
export function toCotColor(color: unknown, alpha = 1): string {
  const [, short, long] = /^#(?:([0-9a-f]{3})|([0-9a-f]{6}))$/i.exec(String(color)) ?? [];
  const digits = long ?? short?.replace(/./g, '$&$&');
  if (!digits) return white;
  const alphaByte = Math.round(Math.min(1, Math.max(0, alpha)) * 255);
  return String((alphaByte << 24) | Number.parseInt(digits, 16));
}

/** Undefined for what is no number. */
export function readCotColor(value: string | null | undefined): { color: string; alpha: number } | undefined {
  const number = value?.trim() ? Number(value) : Number.NaN;
  if (!Number.isFinite(number)) return undefined;
  return { color: `#${(number & 0xffffff).toString(16).padStart(6, '0')}`, alpha: (number >>> 24) / 255 };
}
