/** The colours of map items that have none of their own. */
export const defaultObjectColor = '#ef4444';
export const clueColor = '#fbbf24';
export const areaColor = '#f97316';
export const highlightColor = '#facc15';
export const highlightFillOpacity = 0.32;

/**
 * `#` and six digits, of any colour that the browser knows: files and peers write names, `rgb(…)` and opacities too. Anything
 * else gives the fallback.
 */
export function normalizeHexColor(value: unknown, fallback = defaultObjectColor): string {
  const text = String(value ?? '').trim();
  if (/^#[0-9a-f]{6}([0-9a-f]{2})?$/i.test(text)) return text.slice(0, 7);
  if (/^#[0-9a-f]{3,4}$/i.test(text)) return text.slice(0, 4).replace(/[0-9a-f]/gi, '$&$&');
  return (text && readCssColor(text)) || fallback;
}

function readCssColor(text: string): string | null {
  const pen = globalThis.OffscreenCanvas && new OffscreenCanvas(1, 1).getContext('2d');
  if (!pen) return null;
  const untouched = '#010203';
  pen.fillStyle = untouched;
  pen.fillStyle = text; // is left as it was by what is no colour
  const color = pen.fillStyle;
  if (color === untouched) return null;
  if (color.startsWith('#')) return color;
  const parts = color.match(/^rgba\((\d+), (\d+), (\d+),/)?.slice(1);
  return parts ? `#${parts.map((part) => Number(part).toString(16).padStart(2, '0')).join('')}` : null;
}
