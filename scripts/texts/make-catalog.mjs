// Gives every text its key and writes the English catalogue.
import { textKey } from '../../src/core/i18n/text-key.js';

/**
 * For a plural, `other` stands for the pair wherever keys are made or texts compared.
 */
const textOf = (value) => (typeof value === 'string' ? value : value.other);

/**
 * `found` holds what `readCode` and `readMarkup` return for each file, `manual` the tables of `scripts/i18n-manual.mjs`,
 * `translatedKeys` the keys that translations refer to.
 */
export function makeCatalog(found, manual, translatedKeys) {
  // Each row of texts with the same words is found by the key of its first text.
  const sameWords = new Map(manual.textsWithSameWords.map((texts) => [textKey(texts[0]), texts]));
  const namedTexts = new Set(Object.values(manual.textsByKey));
  const entries = new Map(
    Object.entries(manual.textsByKey).map(([key, value]) => [key, { value, place: 'scripts/i18n-manual.mjs' }]),
  );
  const faults = found.flatMap((file) => file.faults);

  // The place in the row makes the key: with the row `Account`, `ACCOUNT`, the second gets
  // `ui.account_2` and the first stays `ui.account`. A text without a row counts as number 1. One
  // that is missing from its row has index -1, so number 0, and is refused, since it would
  // otherwise share a key.
  function deriveKey(text) {
    const key = textKey(text);
    if (key === 'ui.') throw new Error(`"${text}" has no English word, so it needs no translation`);
    const number = (sameWords.get(key)?.indexOf(text) ?? 0) + 1;
    if (number === 0) {
      throw new Error(
        `"${text}" has the words of "${sameWords.get(key)[0]}": add it to that row of scripts/i18n-manual.mjs`,
      );
    }
    return number === 1 ? key : `${key}_${number}`;
  }

  function addText({ value, key: markedKey, place }) {
    const text = textOf(value);
    // A named key may differ from the words of its text. Any other marked key must equal the
    // derived one, or the text is refused.
    const isNamed = markedKey !== undefined && Object.hasOwn(manual.textsByKey, markedKey);
    // Its named key serves a text in code, unless translators know the derived one too.
    if (markedKey === undefined && namedTexts.has(text) && !translatedKeys.has(textKey(text))) return;
    const key = isNamed ? markedKey : deriveKey(text);
    if (markedKey !== undefined && markedKey !== key) throw new Error(`"${text}" has the key ${key}, not ${markedKey}`);

    // Two places may use the same text, but one key can't stand for two texts.
    const known = entries.get(key);
    if (known && textOf(known.value) !== text) {
      const other = `"${textOf(known.value)}" (${known.place})`;
      throw new Error(
        isNamed
          ? `"${text}" differs from the text of ${key}, ${other}`
          : `"${text}" has the words of ${other}: put both into a row of scripts/i18n-manual.mjs`,
      );
    }
    // Pairs are compared by `other` above, so their singulars need this check of their own.
    if (known?.value.one !== undefined && value.one !== undefined && known.value.one !== value.one) {
      throw new Error(`"${text}" has another singular at ${known.place}`);
    }
    // A plural pair replaces a plain text with the same words, and a later plain text doesn't
    // replace the pair. So the result keeps both forms in whichever order the files come.
    if (!known || value.one !== undefined) entries.set(key, { value, place });
  }

  for (const text of found.flatMap((file) => file.texts)) {
    try {
      addText(text);
    } catch (error) {
      // A refused text becomes a fault and the loop goes on, so one run reports them all.
      faults.push(`${text.place} ${error.message}`);
    }
  }
  // Here `deriveKey` isn't caught: a bad row in this table ends the run.
  for (const value of manual.unusedTexts) {
    const key = deriveKey(textOf(value));
    if (!entries.has(key)) entries.set(key, { value, place: 'scripts/i18n-manual.mjs' });
  }
  // Must come after all texts are added, since a key may be used in one file and its text stand in
  // another.
  for (const { key, place } of found.flatMap((file) => file.keys)) {
    if (!entries.has(key))
      faults.push(`${place} no text has the key ${key}: use translateText, or name it in scripts/i18n-manual.mjs`);
  }

  // Compares by code units and not by locale, so the order is the same on every computer. Keys are
  // unique, so equal ones needn't be handled.
  const sorted = [...entries].sort(([a], [b]) => (a < b ? -1 : 1));
  return { faults, entries: new Map(sorted.map(([key, { value }]) => [key, value])) };
}

const writeValue = (value) =>
  typeof value === 'string'
    ? JSON.stringify(value)
    : `{ one: ${JSON.stringify(value.one)}, other: ${JSON.stringify(value.other)} }`;

/** Keys that follow from their text are left out: they would double the size of the catalogue. */
export function writeCatalog(entries) {
  const lines = [...entries].map(([key, value]) =>
    key === textKey(textOf(value)) ? writeValue(value) : `{ key: ${JSON.stringify(key)}, text: ${writeValue(value)} }`,
  );
  return `// Made by \`npm run texts\` from the texts of the code and the page, in the order of their keys. Don't edit it.
type Text = string | { one: string; other: string };

const entries: (Text | { key: string; text: Text })[] = [
${lines.map((line) => `  ${line},\n`).join('')}];

export default entries;
`;
}
