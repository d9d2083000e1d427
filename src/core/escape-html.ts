/** Escaping for the few places where markup is made as text. Everywhere else `ui/markup.ts` puts values in safely. */
const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

export const escHtml = (text: string): string => text.replace(/[&<>"']/g, (character) => entities[character]);

/** For use between double quotes; the fallback stands in for an empty text. */
export const escapeAttr = (text: string, fallback = ''): string =>
  (text || fallback).replace(/[&"]/g, (character) => entities[character]);
