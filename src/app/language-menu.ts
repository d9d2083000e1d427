/** The language choice on the settings page. */
import { attempt } from '../core/error-log';
import { isTranslated } from '../core/i18n/catalogs';
import { localesForPicker } from '../core/i18n/locales';
import { currentLocaleInfo, getLocalePreference, onLocaleChange, translateText } from '../core/i18n/translation';
import { moduleState } from '../core/module-state';
import { shownMapTitle } from '../core/settings/map-title';
import { hydrateIcons } from '../ui/icons';
import { renderAccentSwatches } from './accent-swatches';
import { showValue } from './settings-controls';

/**
 * Remembers that the listener is there, so that a second call of watchLanguageMenu doesn't add
 * another.
 */
const state = moduleState(() => ({ isWatched: false }));

/**
 * Builds every option anew, because the first one is itself translated and names the language in
 * use.
 */
export function renderLanguageMenu(): void {
  const menu = document.getElementById('languageSelect');
  if (!menu) return;
  const automatic = new Option(`${translateText('Automatic')} (${currentLocaleInfo().native})`, 'auto');
  const languages = localesForPicker(isTranslated).map(({ code, native, name }) => {
    // A native name "Deutsch" with the name "German" gives "Deutsch — German"; two equal names are
    // shown once.
    const option = new Option(native === name ? native : `${native} — ${name}`, code);
    option.lang = code;
    return option;
  });
  menu.replaceChildren(automatic, ...languages);
  // The new options carry no selection, so the preference is set after they are in place.
  showValue('languageSelect', getLocalePreference());
}

export function watchLanguageMenu(): void {
  if (state.isWatched) return;
  state.isWatched = true;
  onLocaleChange(() => {
    // A menu that fails to render doesn't keep the icons, swatches and title from following.
    void attempt('i18n-language-menu', renderLanguageMenu);
    hydrateIcons(document.body);
    renderAccentSwatches();
    showValue('mapTitle', shownMapTitle());
  });
}
