/** The colours of map items that have none of their own. */
export const defaultObjectColor = '#ef4444';
export const clueColor = '#fbbf24';
export const areaColor = '#f97316';
export const highlightColor = '#facc15';
export const highlightFillOpacity = 0.32;

/** `#` and six digits: three are doubled, and anything else gives the fallback. */
export function normalizeHexColor(value: unknown, fallback = defaultObjectColor): string {
  const text = String(value ?? '').trim();
  if (/^#[0-9a-f]{6}$/i.test(text)) return text;
  if (/^#[0-9a-f]{3}$/i.test(text)) return text.replace(/[0-9a-f]/gi, '$&$&');
  return fallback;
}
