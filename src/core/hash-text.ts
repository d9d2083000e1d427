/** FNV-1a of the text's code units, and its length: to see whether a long text has changed without keeping it. */
export function hashText(text: string): string {
  let hash = 0x811c9dc5;
  for (let place = 0; place < text.length; place++) hash = Math.imul(hash ^ text.charCodeAt(place), 0x01000193);
  return `${(hash >>> 0).toString(36)}:${text.length}`;
}
