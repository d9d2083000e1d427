/** The settings: a list of categories, and a page for each. The controls name their actions in the markup. */
import { APP_VERSION } from '../core/app-version';
import { showCacheSize } from '../offline/tiles/cache-settings';
import { pageAction } from '../ui/page-actions';
import { closePanel, openPanel } from '../ui/sheets';
import './settings-panel.css';

const listCategories = () => document.querySelectorAll<HTMLElement>('#smCats .sm-cat');
const findCategory = (key: string) => [...listCategories()].find((category) => category.dataset.page === key);

export function openSettings(): void {
  const build = document.getElementById('smInstalledBuild');
  if (build) build.textContent = APP_VERSION;
  openPanel('settingsModal');
  showSettingsPage('');
  showCacheSize();
}

export const closeSettings = (): void => closePanel('settingsModal');

export function openSettingsPage(key: string): void {
  showSettingsPage(key);
  document.getElementById('smPageTitle')?.focus({ preventScroll: true });
}

/** From a page to the list of categories, and from there out of the settings. */
export function settingsBack(): void {
  const page = document.querySelector<HTMLElement>('#settingsBox .sm-page:not([hidden])');
  if (page) {
    showSettingsPage('');
    findCategory(page.dataset.page ?? '')?.focus({ preventScroll: true });
  } else {
    closeSettings();
  }
}

/** An empty key shows the list of categories. */
export function showSettingsPage(key: string): void {
  const panel = document.getElementById('settingsModal');
  if (!panel) return;
  const show = (id: string, isShown: boolean) => document.getElementById(id)?.toggleAttribute('hidden', !isShown);
  for (const page of panel.querySelectorAll<HTMLElement>('.sm-page')) page.hidden = page.dataset.page !== key;
  const isPage = key !== '';
  panel.classList.toggle('sm-in-page', isPage);
  show('smCats', !isPage);
  show('smHomeTitle', !isPage);
  show('smHeadSub', !isPage);
  show('smPageTitle', isPage);
  if (isPage) showPageTitle(findCategory(key)?.querySelector<HTMLElement>('.sm-label'));
  else describeCategories();
  document.getElementById('settingsBox')?.scrollTo(0, 0);
}

function showPageTitle(label: HTMLElement | null | undefined): void {
  const title = document.getElementById('smPageTitle');
  if (!title) return;
  title.textContent = label?.textContent ?? '';
  title.dataset.i18n = label?.dataset.i18n ?? ''; // the language can change while the page is shown
}

/** What has no use in this build, or now, is hidden by the style sheets. */
const isUsable = (element: Element): boolean => getComputedStyle(element).display !== 'none';

/** Says below each category what its page holds. Pages and cards without a usable row are left out. */
function describeCategories(): void {
  for (const category of listCategories()) {
    const rows = document.querySelectorAll(`.sm-page[data-page="${category.dataset.page}"] .sm-row`);
    const labels = [...rows].filter(isUsable).map((row) => row.querySelector('.ui-row-label')?.textContent);
    category.hidden = labels.length === 0;
    const summary = category.querySelector('.sm-summary');
    if (summary) summary.textContent = labels.join(' · ');
  }
  for (const card of document.querySelectorAll<HTMLElement>('#settingsBox .ui-group')) {
    card.hidden = ![...card.children].some(isUsable);
  }
}

const setDisplayPref = pageAction<[hideSetting: string, isHidden: boolean]>('setDisplayPref');

/** The switches say what is shown, the settings what is hidden. */
export const showMapPart = (hideSetting: string, isShown: boolean): Promise<void> =>
  setDisplayPref(hideSetting, !isShown);
