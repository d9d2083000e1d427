// Finds the marked texts of a page: `<b data-i18n="ui.close">Close</b>`, `<a title="Help" data-i18n-title="ui.help">`.

const tagPattern = /<!--[\s\S]*?-->|<(\/?)([a-z][\w-]*)((?:"[^"]*"|'[^']*'|[^"'>])*)>/gi;
/**
 * The name comes first, then the value in double quotes, in single quotes or bare. At most one of
 * these three groups is set.
 */
const attributePattern = /([^\s"'=/]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+)))?/g;
const entities = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: '\u00a0' };

/**
 * Turns `&amp;`, `&#38;` and `&#x26;` into `&`. An entity that isn't in the table throws, which
 * `readMarkup` reports as a fault.
 */
function decode(text) {
  const decoded = text.replace(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (entity, decimal, hex, name) => {
    if (decimal || hex) return String.fromCodePoint(decimal ? Number(decimal) : Number.parseInt(hex, 16));
    if (!Object.hasOwn(entities, name)) throw new Error(`write the character itself in place of ${entity}`);
    return entities[name];
  });
  // A text that the markup writes over several lines is one line.
  return decoded.includes('\n') ? decoded.trim().replace(/\s*\n\s*/g, ' ') : decoded;
}

export function readMarkup(source, file) {
  const texts = [];
  const faults = [];
  // Comments match as a whole, so tags inside them aren't seen. Closing tags stay in the list,
  // since the next entry shows where a text ends.
  const tags = [...source.matchAll(tagPattern)];
  tags.forEach((tag, index) => {
    const [whole, closing, , attributeText = ''] = tag;
    if (closing || !attributeText.includes('data-i18n')) return;
    const place = `${file}:${source.slice(0, tag.index).split('\n').length}`;
    const attributes = new Map(
      [...attributeText.matchAll(attributePattern)].map(([, name, ...values]) => [
        name,
        values.find((v) => v !== undefined) ?? '',
      ]),
    );
    for (const [name, key] of attributes) {
      // `data-i18n` has no target and means the element's content; `data-i18n-title` gives
      // `title`, the attribute to read.
      const [isMarker, target] = name.match(/^data-i18n(?:-(.+))?$/) ?? [];
      if (!isMarker) continue;
      try {
        // The text runs from the end of this tag to the next one, which must be a closing tag. A
        // child element or a comment in between is a fault, as its markup would get into the text.
        const next = tags[index + 1];
        if (!target && next?.[1] !== '/')
          throw new Error(`${name}="${key}" is on an element that holds more than text`);
        const text = target ? attributes.get(target) : source.slice(tag.index + whole.length, next.index);
        if (text === undefined) throw new Error(`${name}="${key}" has no attribute "${target}" beside it`);
        texts.push({ value: decode(text), key, place });
      } catch (error) {
        faults.push(`${place} ${error.message}`);
      }
    }
  });
  return { texts, keys: [], faults };
}
