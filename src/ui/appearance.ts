/** Theme, night mode, accent and map brightness: attributes of the root element that the style sheets read. */
import { translateOnRead } from '../core/i18n/translation';
import { choiceOf } from '../core/settings/setting-choices';
import { settings } from '../core/settings/settings';
import { headCopyKeys } from '../core/settings/settings-repair';
import { writeLocalText } from '../core/storage/local-text';

const darkScheme = (): MediaQueryList => matchMedia('(prefers-color-scheme: dark)');

function resolveTheme(): 'dark' | 'light' {
  if (settings.theme !== 'system') return settings.theme;
  return darkScheme().matches ? 'dark' : 'light';
}

/** The browser's own bars have the colour of the page: the night modes are dark in every theme. */
function colorBrowserBars(): void {
  const { theme, nightmode } = document.documentElement.dataset;
  const dayColor = theme === 'light' ? '#ffffff' : '#0a0a0a';
  const color = { on: '#050606', red: '#080000' }[nightmode ?? ''] ?? dayColor;
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', color);
}

export function applyTheme(): void {
  writeLocalText(headCopyKeys.theme, settings.theme);
  const root = document.documentElement;
  root.dataset.theme = resolveTheme();
  // Older versions of the page left these.
  root.removeAttribute('data-surface');
  root.removeAttribute('data-glass-tier');
  colorBrowserBars();
}

export function watchSystemTheme(): void {
  try {
    darkScheme().addEventListener('change', () => {
      if (settings.theme === 'system') applyTheme();
    });
  } catch (error) {
    console.warn('[theme] could not watch the system theme', error);
  }
}

const accentLabels = translateOnRead({
  orange: 'Orange',
  amber: 'Amber',
  green: 'Green',
  teal: 'Teal',
  blue: 'Blue',
  violet: 'Violet',
});

const accent = (id: keyof typeof accentLabels, primary: string, hover: string, deep: string) => ({
  id,
  primary,
  hover,
  deep,
  get label() {
    return accentLabels[id];
  },
});

export const accentPalette = [
  accent('orange', '#D97824', '#E48732', '#B8611C'),
  accent('amber', '#F59E0B', '#FBBF24', '#D97706'),
  accent('green', '#22C55E', '#4ADE80', '#16A34A'),
  accent('teal', '#14B8A6', '#2DD4BF', '#0D9488'),
  accent('blue', '#3B82F6', '#60A5FA', '#2563EB'),
  accent('violet', '#A855F7', '#C084FC', '#9333EA'),
] as const;

export const currentAccent = () => choiceOf('accent', settings.accent);

export function applyAccent(): void {
  const current = currentAccent();
  writeLocalText(headCopyKeys.accent, current);
  if (current === 'orange') delete document.documentElement.dataset.accent;
  else document.documentElement.dataset.accent = current;
}

/** "auto" takes what the device prefers at this moment. */
function resolveNightMode(): 'off' | 'on' | 'red' {
  const { nightMode } = settings;
  if (nightMode !== 'auto') return nightMode;
  return darkScheme().matches ? 'on' : 'off';
}

export function applyNightMode(): void {
  const mode = resolveNightMode();
  document.documentElement.dataset.nightmode = mode;
  colorBrowserBars();
  const button = document.querySelector('.layers-icon-row [data-click="cycleNightMode"]');
  button?.classList.toggle('nm-on', mode === 'on');
  button?.classList.toggle('nm-red', mode === 'red');
}

/** 50 leaves the map as it is, 100 makes it twice as bright. */
export function applyBrightness(): void {
  const value = settings.mapBrightness;
  const root = document.documentElement;
  root.style.setProperty('--map-brightness', (value / 50).toFixed(3));
  root.toggleAttribute('data-map-brightness', value !== 50);
}
