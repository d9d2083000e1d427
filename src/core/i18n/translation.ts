/**
 * Every visible text goes through here: `translateText('Saved {name}', { name })`. In English the text is the answer.
 * For other languages the English catalogue gives its key, and their own catalogues the text for that key. `npm run texts`
 * collects the texts from the code, so they are written as literals.
 */
import { escHtml } from '../escape-html';
import { createListeners } from '../listeners';
import { moduleState } from '../module-state';
import { restoreLastingTexts, writeLastingText } from '../storage/lasting-text';
import { readLocalText, writeLocalText } from '../storage/local-text';
import {
  activateCatalogChain,
  currentLocale,
  fillPlaceholders,
  findTemplate,
  findTextKey,
  isTranslated,
  loadCatalogChain,
  type TextParams,
  translateKey,
} from './catalogs';
import { getLocaleInfo, type LocaleInfo, normalizeLocalePreference, resolveLocale, supportedLocales } from './locales';
import { observeMarkup, translate } from './markup-translation';

export { currentLocale } from './catalogs';

const storageKey = 'quarlith_locale';

const state = moduleState(() => ({
  preference: 'auto',
  /** Counts the calls of `setLocale`: the latest choice wins, whichever catalogue arrives last. */
  choices: 0,
}));
const listeners = createListeners<[locale: string]>('i18n-locale-listener');

// Texts

export function translateText(text: string, params?: TextParams): string {
  const key = findTextKey(text);
  return key ? translateKey(key, params) : fillPlaceholders(text, params);
}

export const translateEscaped = (text: string, params?: TextParams): string => escHtml(translateText(text, params));

export function translatePlural(one: string, other: string, n: unknown, params?: TextParams): string {
  const allParams = { ...params, n };
  const key = findTextKey(other);
  return key ? translateKey(key, allParams) : fillPlaceholders(n === 1 ? one : other, allParams);
}

export const translatePluralEscaped = (one: string, other: string, n: unknown, params?: TextParams): string =>
  escHtml(translatePlural(one, other, n, params));

/** A sentence that holds links or bold words: the params are escaped, the fragments are markup. */
export function translateHtml(text: string, params: TextParams = {}, fragments: Record<string, string> = {}): string {
  const key = findTextKey(text);
  const values = new Map(Object.entries(fragments));
  for (const [name, value] of Object.entries(params)) if (value != null) values.set(name, escHtml(String(value)));
  return fillPlaceholders(escHtml(key ? findTemplate(key, params) : text), Object.fromEntries(values));
}

/** A view of a table of English labels that gives them in the language of the moment. */
export function translateOnRead<Table extends object>(table: Table): Table {
  const view = Array.isArray(table) ? [] : {};
  for (const name of Object.keys(table) as (keyof Table & string)[]) {
    const get = () => {
      const value = table[name];
      return typeof value === 'string' ? translateText(value) : value;
    };
    Object.defineProperty(view, name, { get, enumerable: true });
  }
  return view as Table;
}

/** For an English text that is stored now and translated when it is shown. */
export const markForTranslation = <Text extends string>(text: Text): Text => text;

// The chosen language

/** The user's choice: 'auto' or a locale code. */
export const getLocalePreference = (): string => state.preference;

export const currentLocaleInfo = (): LocaleInfo => getLocaleInfo(currentLocale()) ?? supportedLocales[0];

const storedPreference = (): string => readLocalText(storageKey) ?? 'auto';

export async function initI18n(): Promise<string> {
  observeMarkup();
  return setLocale(storedPreference());
}

/** For a choice that a killed browser had lost: the start doesn't wait for its copy. */
export async function restoreLocale(): Promise<void> {
  await restoreLastingTexts();
  if (storedPreference() !== state.preference) await setLocale(storedPreference());
}

/** Takes 'auto' or a locale code, and returns the code of the language that the page then has. */
export async function setLocale(
  preference: unknown,
  languages: unknown = globalThis.navigator?.languages,
): Promise<string> {
  const choice = ++state.choices;
  const preferred = normalizeLocalePreference(preference);
  state.preference = isTranslated(preferred) ? preferred : 'auto';
  // What the start finds is no new choice, and mustn't replace the copy of a later one.
  const write = storedPreference() === state.preference ? writeLocalText : writeLastingText;
  write(storageKey, state.preference);
  const locale = resolveLocale(state.preference, languages, isTranslated);
  await loadCatalogChain(locale);
  if (choice !== state.choices) return currentLocale();
  activateCatalogChain(locale);
  translate();
  announceLocale(locale);
  return locale;
}

function announceLocale(locale: string): void {
  listeners.tell(locale);
  if (!globalThis.document) return;
  document.documentElement.lang = locale;
  dispatchEvent(new CustomEvent('localechange', { detail: { locale } }));
}

export const onLocaleChange = listeners.add;
