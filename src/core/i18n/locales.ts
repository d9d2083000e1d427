/** The languages of the app, and which of them suits a browser's preferred languages. */
export type LocaleInfo = {
  code: string;
  /** The English name. */
  name: string;
  /** The language's own name. */
  native: string;
  /** Other language tags that select this locale. */
  aliases?: string[];
  /** The locale whose catalogue fills the gaps of this one. */
  base?: string;
};

const latinAmerica = 'AR BO CL CO CR EC GT MX PA PE PY SV UY VE'.split(' ').map((country) => `es-${country}`);

export const supportedLocales: readonly LocaleInfo[] = [
  { code: 'en', name: 'English', native: 'English' },
  { code: 'fr', name: 'French', native: 'Français' },
  { code: 'nl', name: 'Dutch', native: 'Nederlands' },
  { code: 'de', name: 'German', native: 'Deutsch' },
  { code: 'es', name: 'Spanish', native: 'Español' },
  { code: 'it', name: 'Italian', native: 'Italiano' },
  { code: 'pt', name: 'Portuguese', native: 'Português' },
  { code: 'lb', name: 'Luxembourgish', native: 'Lëtzebuergesch' },
  { code: 'pl', name: 'Polish', native: 'Polski' },
  { code: 'cs', name: 'Czech', native: 'Čeština' },
  { code: 'sk', name: 'Slovak', native: 'Slovenčina' },
  { code: 'sl', name: 'Slovene', native: 'Slovenščina' },
  { code: 'hu', name: 'Hungarian', native: 'Magyar' },
  { code: 'ro', name: 'Romanian', native: 'Română' },
  { code: 'bg', name: 'Bulgarian', native: 'Български' },
  { code: 'uk', name: 'Ukrainian', native: 'Українська' },
  { code: 'hr', name: 'Croatian', native: 'Hrvatski' },
  { code: 'sq', name: 'Albanian', native: 'Shqip' },
  { code: 'mk', name: 'Macedonian', native: 'Македонски' },
  { code: 'cnr', name: 'Montenegrin', native: 'Crnogorski', aliases: ['sr-ME'] },
  { code: 'el', name: 'Greek', native: 'Ελληνικά' },
  { code: 'tr', name: 'Turkish', native: 'Türkçe' },
  { code: 'da', name: 'Danish', native: 'Dansk' },
  { code: 'nb', name: 'Norwegian', native: 'Norsk bokmål', aliases: ['no', 'nn'] },
  { code: 'sv', name: 'Swedish', native: 'Svenska' },
  { code: 'fi', name: 'Finnish', native: 'Suomi' },
  { code: 'is', name: 'Icelandic', native: 'Íslenska' },
  { code: 'et', name: 'Estonian', native: 'Eesti' },
  { code: 'lv', name: 'Latvian', native: 'Latviešu' },
  { code: 'lt', name: 'Lithuanian', native: 'Lietuvių' },
  { code: 'ja', name: 'Japanese', native: '日本語' },
  { code: 'zh-TW', name: 'Taiwanese', native: '繁體中文（台灣）', aliases: ['zh-Hant', 'zh-HK', 'zh-MO'] },
  { code: 'pt-BR', name: 'Portuguese (Brazil)', native: 'Português (Brasil)', base: 'pt' },
  {
    code: 'es-419',
    name: 'Spanish (Latin America)',
    native: 'Español (Latinoamérica)',
    aliases: latinAmerica,
    base: 'es',
  },
  { code: 'en-AU', name: 'English (Australia)', native: 'English (Australia)', base: 'en' },
  { code: 'en-NZ', name: 'English (New Zealand)', native: 'English (New Zealand)', base: 'en' },
];

const localeByCode = new Map(supportedLocales.map((locale) => [locale.code.toLowerCase(), locale]));
const codeByTag = new Map(
  supportedLocales.flatMap(({ code, aliases = [] }) => [code, ...aliases].map((tag) => [tag.toLowerCase(), code])),
);

/** The locale of a code in any case; an alias is no code. */
export const getLocaleInfo = (code: unknown): LocaleInfo | null =>
  (typeof code === 'string' && localeByCode.get(code.toLowerCase())) || null;

export const isSupportedLocale = (code: unknown): boolean => getLocaleInfo(code) !== null;

/** The locales whose catalogues are asked for a text, one after the other; English is the last. */
export function localeFallbackChain(code: string): string[] {
  const chain: string[] = [];
  for (let locale = getLocaleInfo(code); locale; locale = getLocaleInfo(locale.base)) chain.push(locale.code);
  return chain.includes('en') ? chain : [...chain, 'en'];
}

/** Whether a locale can be chosen. */
type IsOffered = (code: string) => boolean;
const offerAll: IsOffered = () => true;

/** An exact match of any tag wins over a shortened match of an earlier one. */
export function negotiateLocale(languages: unknown, isOffered = offerAll): string {
  const list: unknown[] = Array.isArray(languages) ? languages : [languages];
  const tags = list
    .filter((tag) => typeof tag === 'string')
    .map((tag) => tag.trim().replaceAll('_', '-').toLowerCase())
    .filter(Boolean);
  const shortened = tags.flatMap((tag) => {
    const parts = tag.split('-');
    return parts.slice(1).map((_, dropped) => parts.slice(0, parts.length - 1 - dropped).join('-'));
  });
  const codes = [...tags, ...shortened].map((tag) => codeByTag.get(tag));
  return codes.find((code) => code !== undefined && isOffered(code)) ?? 'en';
}

/** A language choice as it is stored: 'auto' or the code of a locale. */
export const normalizeLocalePreference = (value: unknown): string => getLocaleInfo(value)?.code ?? 'auto';

export const resolveLocale = (preference: unknown, languages: unknown, isOffered = offerAll): string =>
  getLocaleInfo(preference)?.code ?? negotiateLocale(languages, isOffered);

/** English first, then the others by their own names. */
export function localesForPicker(isOffered = offerAll): LocaleInfo[] {
  const [english, ...others] = supportedLocales.filter(({ code }) => isOffered(code));
  const { compare } = new Intl.Collator('en', { sensitivity: 'base' });
  return [english, ...others.sort((a, b) => compare(a.native, b.native))];
}
