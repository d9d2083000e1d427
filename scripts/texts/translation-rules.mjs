// What a translation must have, so that it reads as the English text does. `catalogs.test.mjs` looks at all of them.
import { readFileSync } from 'node:fs';

const lines = readFileSync(new URL('translated-keys.txt', import.meta.url), 'utf8')
  .trim()
  .split('\n');
/** The full catalogues hold all keys, or those without the mark "A". */
const fullSet = lines.map((line) => line.split(' ')[0]);
const smallSet = lines.filter((line) => !line.endsWith(' A'));
const dutchSet = fullSet.filter((key) => key <= 'ui.qty');

const twoForms = ['one', 'other'];
const fourForms = ['one', 'few', 'many', 'other'];
const cyrillic = 'абвгдежзиклмнопрстуфхцчш';

/** The keys of each language, its plural categories in their order, and its letters beside those of English. */
export const languages = {
  bg: { keys: fullSet, forms: twoForms, letters: lettersOf(`${cyrillic}йщъьюяѝ`) },
  cnr: { keys: smallSet, forms: ['one', 'few', 'other'], letters: lettersOf('čćđšž') },
  cs: { keys: fullSet, forms: fourForms, letters: lettersOf('áčďéěíňóřšťúůýž') },
  da: { keys: smallSet, forms: twoForms, letters: lettersOf('æøåé') },
  de: { keys: fullSet, forms: twoForms, letters: lettersOf('äöüßé') },
  el: { keys: smallSet, forms: twoForms, letters: lettersOf('αάβγδεέζηήθιίϊΐκλμνξοόπρσςτυύϋΰφχψωώ') },
  es: { keys: fullSet, forms: twoForms, letters: lettersOf('áéíñóúüº') },
  et: { keys: smallSet, forms: twoForms, letters: lettersOf('äõöüšž') },
  fi: { keys: smallSet, forms: twoForms, letters: lettersOf('äöåšž') },
  fr: { keys: fullSet, forms: twoForms, letters: lettersOf('àâæçéèêëîïôœùûüÿ') },
  hr: { keys: smallSet, forms: ['one', 'few', 'other'], letters: lettersOf('čćđšžô') },
  hu: { keys: fullSet, forms: twoForms, letters: lettersOf('áéíóöőúüű') },
  is: { keys: smallSet, forms: twoForms, letters: lettersOf('áðéíóúýþæö') },
  it: { keys: fullSet, forms: twoForms, letters: lettersOf('àèéìòù') },
  ja: { keys: smallSet, forms: ['other'], letters: lettersOf(charactersOf('euc-jp')) },
  lb: { keys: smallSet, forms: twoForms, letters: lettersOf('äëéèêöüôûç') },
  lt: { keys: smallSet, forms: fourForms, letters: lettersOf('ąčęėįšųūž') },
  lv: { keys: smallSet, forms: ['zero', 'one', 'other'], letters: lettersOf('āčēģīķļņšūž') },
  mk: { keys: smallSet, forms: twoForms, letters: lettersOf(`${cyrillic}ѓѕјљњќџè`) },
  nb: { keys: smallSet, forms: twoForms, letters: lettersOf('æøåéèêóòôü') },
  nl: { keys: dutchSet, forms: twoForms, letters: lettersOf('ëïéö') },
  pl: { keys: fullSet, forms: fourForms, letters: lettersOf('ąćęłńóśźż') },
  pt: { keys: fullSet, forms: twoForms, letters: lettersOf('áàâãçéêíóôõúº') },
  ro: { keys: fullSet, forms: ['one', 'few', 'other'], letters: lettersOf('ăâîșț') },
  sk: { keys: fullSet, forms: fourForms, letters: lettersOf('áäčďéíĺľňóôŕšťúýž') },
  sl: { keys: fullSet, forms: ['one', 'two', 'few', 'other'], letters: lettersOf('čšž') },
  sq: { keys: smallSet, forms: twoForms, letters: lettersOf('ëç') },
  sv: { keys: smallSet, forms: twoForms, letters: lettersOf('åäöé') },
  tr: { keys: smallSet, forms: twoForms, letters: lettersOf('çğıİöşüâî') },
  uk: { keys: smallSet, forms: fourForms, letters: lettersOf(`${cyrillic}ґєіїйщьюя`) },
  'zh-TW': { keys: smallSet, forms: ['other'], letters: lettersOf(charactersOf('big5')) },
};

/** Catalogues that hold what differs from the one behind them, and few texts that repeat it. */
export const overrides = {
  'en-AU': { base: 'en', size: 22 },
  'en-NZ': { base: 'en', size: 22 },
  'es-419': { base: 'es', size: 35, repeats: ['ui.setup', 'ui.use_and_basemap'] },
  'pt-BR': { base: 'pt', size: 185, repeats: ['ui.setup'] },
};

function lettersOf(letters) {
  return new Set(letters + letters.toUpperCase());
}

/** The characters of an old two-byte encoding: it has those of one country and not its neighbours'. */
function charactersOf(encoding) {
  const decoder = new TextDecoder(encoding);
  const bytes = [];
  for (let lead = 0xa1; lead <= 0xf9; lead++) {
    for (let trail = 0x40; trail <= 0xfe; trail++) bytes.push(lead, trail, 0x20);
  }
  return decoder.decode(new Uint8Array(bytes));
}

/** Letters that look the same in two alphabets. Macedonian writes "сè" with a Latin letter. */
const mixedWord =
  /\p{Script=Latin}[\p{Script=Cyrillic}\p{Script=Greek}]|[\p{Script=Cyrillic}\p{Script=Greek}](?!è)\p{Script=Latin}/u;

const textsOf = (value) => (typeof value === 'string' ? [value] : Object.values(value));
const findAll = (text, pattern) => text.match(pattern) ?? [];
const sameList = (a, b) => a.length === b.length && a.every((entry, index) => entry === b[index]);

/** What is wrong with one text, of which English says `english`. */
export function findTextFaults(text, english, letters) {
  const faults = [];
  const differs = (what, pattern, isSorted = false) => {
    const [own, wanted] = [text, english].map((value) => findAll(value, pattern));
    if (isSorted) for (const list of [own, wanted]) list.sort();
    if (!sameList(own, wanted)) faults.push(`${what}: ${JSON.stringify(own)} in place of ${JSON.stringify(wanted)}`);
  };
  if (!text) return ['is empty'];
  differs('placeholders', /\{\w+\}/g, true);
  differs('line breaks', /\n+/g);
  differs('marks', /[▸…±°×]/g, true);
  differs('white space at the ends', /^\s+|\s+$/g);
  if (/<\/?[a-z]|&#?\w+;|\\|\.\.\.|[\u00a0\u202f\t]/i.test(text)) {
    faults.push('has markup, an escape, "..." or a hard space');
  }
  const isKnown = (letter) => /[a-z]/i.test(letter) || letters.has(letter) || english.includes(letter);
  const strange = findAll(text, /[\p{L}\p{M}]/gu).filter((letter) => !isKnown(letter));
  if (strange.length > 0) faults.push(`letters of another language: ${strange.join(' ')}`);
  if (mixedWord.test(text)) faults.push('mixes alphabets in one word');
  return faults;
}

/** The faults of one value, which is a text or a record of plural forms. */
export function findValueFaults(value, english, { forms, letters }) {
  const isPlural = typeof english !== 'string';
  if (isPlural !== (typeof value !== 'string')) return [isPlural ? 'needs plural forms' : 'has no plural forms'];
  if (isPlural && !sameList(Object.keys(value), forms)) return [`plural forms are ${forms.join(', ')}`];
  return textsOf(value).flatMap((text) => findTextFaults(text, isPlural ? english.other : english, letters));
}

/** `english` and `base` are whole catalogues; `base` is the one that shows through an override. */
export function findCatalogFaults(locale, catalog, english, base) {
  const keys = Object.keys(catalog);
  const language = languages[locale] ?? languages[base.locale] ?? { forms: twoForms, letters: new Set() };
  const faults = keys.flatMap((key) =>
    english[key] === undefined
      ? [`${key} is no key of the English catalogue`]
      : findValueFaults(catalog[key], english[key], language).map((fault) => `${key} ${fault}`),
  );
  if (overrides[locale]) {
    const { size, repeats = [] } = overrides[locale];
    if (keys.length !== size) faults.push(`${keys.length} keys in place of ${size}`);
    const same = keys
      .filter((key) => !repeats.includes(key))
      .filter((key) => JSON.stringify(catalog[key]) === JSON.stringify(base.catalog[key]));
    return [...faults, ...same.map((key) => `${key} says the same as ${base.locale}`)];
  }
  const wanted = new Set(language.keys);
  faults.push(...language.keys.filter((key) => catalog[key] === undefined).map((key) => `${key} is missing`));
  faults.push(...keys.filter((key) => !wanted.has(key)).map((key) => `${key} belongs to no key of this language`));
  if (!keys.every((key, index) => index === 0 || keys[index - 1] < key)) faults.push('the keys are not in their order');
  return faults;
}
