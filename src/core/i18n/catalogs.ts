/**
 * The loaded translation catalogues, and how a text is found in them by its key. English needs none: code and page are
 * written in it. Its catalogue gives the keys of the texts to the other languages and loads with the first of them.
 */
import { moduleState } from '../module-state';
import { readLocalText } from '../storage/local-text';
import { getLocaleInfo, localeFallbackChain } from './locales';
import { textKey } from './text-key';

export type PluralForms = Partial<Record<Intl.LDMLPluralRule, string>>;
export type TranslationCatalog = Record<string, string | PluralForms>;
export type TextParams = Record<string, unknown>;

/** Locales whose catalogue doesn't exist yet have no loader. */
export const catalogLoaders = new Map<string, () => Promise<unknown>>(
  Object.entries(import.meta.glob(['../../catalog/*.ts', '!../../catalog/en.ts'])).map(([path, load]) => [
    path.slice(path.lastIndexOf('/') + 1, -'.ts'.length),
    load,
  ]),
);

/** A language is offered, and said to be the page's, once it has its texts. */
export const isTranslated = (code: string): boolean => code === 'en' || catalogLoaders.has(code);

const state = moduleState(() => ({
  locale: 'en',
  cache: new Map<string, TranslationCatalog>(),
  keysByText: new Map<string, string>(),
  /** By the key of "On." that of "On": a language that lacks the one says the other. */
  alikeKeys: new Map<string, string>(),
  /** The catalogues that are asked for a text, the most specific first. */
  chain: [] as TranslationCatalog[],
  pluralRules: new Map<string, Intl.PluralRules>(),
  /** Shows translators and developers which texts come from a catalogue. */
  isPseudoLocale: readLocalText('quarl_i18n_pseudo') === '1',
}));

export const currentLocale = (): string => state.locale;

export async function loadCatalogChain(code: string): Promise<void> {
  if (code === 'en' && !state.isPseudoLocale) return;
  const missing = localeFallbackChain(code).filter((link) => !state.cache.has(link));
  await Promise.all(
    missing.map(async (link) => {
      try {
        if (link === 'en') await loadEnglishCatalog();
        const module = (await catalogLoaders.get(link)?.()) as { default?: TranslationCatalog } | undefined;
        if (module) state.cache.set(link, module.default ?? (module as TranslationCatalog));
      } catch (error) {
        console.warn(`[i18n] catalog ${link} failed to load; falling back`, error);
      }
    }),
  );
}

async function loadEnglishCatalog(): Promise<void> {
  const { default: entries } = await import('../../catalog/en');
  const catalog: TranslationCatalog = {};
  const firstKeys = new Map<string, string>();
  // The entries come in the order of their keys; a text that has two keys is known by the first.
  for (const entry of entries) {
    const value = typeof entry === 'object' && 'key' in entry ? entry.text : entry;
    const text = typeof value === 'string' ? value : value.other;
    const key = typeof entry === 'object' && 'key' in entry ? entry.key : textKey(text);
    catalog[key] = value;
    if (!state.keysByText.has(text)) state.keysByText.set(text, key);
    if (!key.startsWith(textKey(text))) continue; // named for its place, where its sister may be in capitals
    const words = text.toLowerCase().replace(/[.()]/g, '');
    const alikeKey = firstKeys.get(words);
    if (alikeKey) state.alikeKeys.set(key, alikeKey);
    else firstKeys.set(words, key);
  }
  state.cache.set('en', catalog);
}

export function activateCatalogChain(code: string): void {
  state.locale = code;
  state.chain = localeFallbackChain(code)
    .map((link) => state.cache.get(link))
    .filter((catalog) => catalog !== undefined);
}

/** False while the page's own texts are the answer: in English, unless another language was chosen before. */
export const hasCatalogs = (): boolean => state.chain.length > 0;

/** The key of an English text; texts of plural entries are known by their plural. */
export const findTextKey = (text: string): string | undefined => state.keysByText.get(text);

const findCatalog = (key: string): TranslationCatalog | undefined =>
  state.chain.find((candidate) => Object.hasOwn(candidate, key) && candidate[key] != null);

function findEntry(key: string): string | PluralForms | undefined {
  const catalog = findCatalog(key);
  const alikeKey = state.alikeKeys.get(key);
  if (!alikeKey || catalog !== state.cache.get('en')) return catalog?.[key];
  const translation = findCatalog(alikeKey);
  return translation === catalog ? catalog?.[key] : translation?.[alikeKey];
}

export const hasTranslationKey = (key: string): boolean => findEntry(key) !== undefined;

/** A key's text with its placeholders still in it; a key without a text shows itself. */
export function findTemplate(key: string, params?: TextParams): string {
  const entry = findEntry(key) ?? key;
  const text = typeof entry === 'string' ? entry : selectPluralForm(entry, state.locale, params?.n);
  return state.isPseudoLocale ? `⟦${text}⟧` : text;
}

export const translateKey = (key: string, params?: TextParams): string =>
  fillPlaceholders(findTemplate(key, params), params);

/** Puts the params into their `{name}` places. Places without a value stay visible. */
export function fillPlaceholders(text: unknown, params?: TextParams): string {
  if (typeof text !== 'string') return '';
  if (!params || !text.includes('{')) return text;
  return text.replace(/\{(\w+)\}/g, (place, name) =>
    Object.hasOwn(params, name) && params[name] != null ? String(params[name]) : place,
  );
}

export function selectPluralForm(forms: PluralForms, locale: string, count: unknown): string {
  const category = pluralRulesOf(locale).select(Number(count) || 0);
  return forms[category] ?? forms.other ?? Object.values(forms).find((form) => typeof form === 'string') ?? '';
}

function pluralRulesOf(locale: string): Intl.PluralRules {
  const known = state.pluralRules.get(locale);
  if (known) return known;
  // For a locale that it lacks, the browser would take the rules of the device's language.
  const rules = new Intl.PluralRules([getLocaleInfo(locale)?.code ?? 'en', 'en']);
  state.pluralRules.set(locale, rules);
  return rules;
}
