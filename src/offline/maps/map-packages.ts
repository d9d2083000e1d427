/** The ready-made offline maps that the sheet "Download offline map" offers. */
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { services } from '../../core/services';
import { draw, html, icon, nothing } from '../../ui/markup';

/** The texts are shown as they are. An address that begins with a slash is on the package host. */
type OfflinePackage = { name?: string; area?: string; size?: string; url?: string; note?: string };

const listLimit = 15_000; // ms

const state = moduleState(() => ({ packages: [] as OfflinePackage[] }));

export const packageUrl = (index: number): string => state.packages[index]?.url ?? '';

export async function renderOfflinePackages(download: (index: number) => unknown): Promise<void> {
  const showText = (text: string) => draw('dlPackagesList', html`<p class="ui-empty">${text}</p>`);
  showText(translateText('Loading…'));
  try {
    state.packages = await loadPackages();
  } catch (error) {
    console.error('[catalog] packages load failed', error);
    showText(translateText("Couldn't load the package list."));
    return;
  }
  if (state.packages.length === 0) {
    showText(translateText('No ready-made packages yet. Pick a region above, or paste a direct link below.'));
    return;
  }
  draw('dlPackagesList', html`${state.packages.map((offered, index) => packageRow(offered, () => download(index)))}`);
}

async function loadPackages(): Promise<OfflinePackage[]> {
  const response = await fetch('/data/offline-packages.json', {
    cache: 'no-store',
    signal: AbortSignal.timeout(listLimit),
  });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  const { packages } = await response.json();
  return Array.isArray(packages) ? packages.map(resolveUrl).filter(({ url }) => !url?.startsWith('/')) : [];
}

/** Without a package host, its packages keep an address that leads nowhere. */
const resolveUrl = (offered: OfflinePackage): OfflinePackage =>
  offered.url?.startsWith('/') ? { ...offered, url: services.mapPackages + offered.url } : offered;

const packageRow = ({ name, area, size, note }: OfflinePackage, download: () => unknown) => html`
  <button type="button" class="ui-row dlcat-package" @click=${download}>
    ${icon('offline_tiles')}
    <span class="ui-row-text">
      <b class="ui-row-label">${name || translateText('Map package')}</b>
      <span class="ui-row-sub">${[area, size].filter(Boolean).join(' · ')}</span>
      ${note ? html`<span class="ui-row-sub">${note}</span>` : nothing}
    </span>
  </button>
`;
