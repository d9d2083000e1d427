/** The dialog of all published plugins. */
import { errorText } from '../../core/error-text';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { services } from '../../core/services';
import { draw, html, icon, nothing, svgIcon, type TemplateResult } from '../../ui/markup';
import { openModal } from '../../ui/modal-box';
import { pluginIconSvg } from '../../ui/plugin-icons';
import type { PluginManager } from '../manager';
import {
  catalogButtonState,
  fetchPluginCatalog,
  type PluginCatalogEntry,
  type PluginLicense,
} from '../package/catalogue';
import { permissionText } from '../package/permissions';
import { pluginManager } from '../running';
import { installFromLink } from './install';
import { reportPluginToMaker } from './report-dialog';

/**
 * The controller of the dialog opened last. It stays here after a close, and aborting it a second
 * time does nothing, so pluginsGetPlugins needs no check of whether that dialog is still open.
 */
const state = moduleState(() => ({ opened: undefined as AbortController | undefined }));

export const hasPluginCatalogue = (): boolean => services.pluginCatalogue !== '' || services.pluginIndex !== '';

/** Where this app has a page for it. */
export const submitHint = () =>
  services.pluginSubmitPage
    ? html`
        <p class="qp-submit-hint">
          ${translateText('Made a plugin? Submit it on the QUARLITH plugin site. It is checked automatically and reaches every QUARLITH app when it passes.')}
        </p>
        <a class="ui-btn" href=${services.pluginSubmitPage} target="_blank" rel="noopener noreferrer">
          ${icon('import', 18)}<span>${translateText('Submit a plugin')}</span>
        </a>
      `
    : nothing;

/**
 * Opening again ends the dialog before it, as each opening has its own controller. The promise
 * settles once the list or the failure is drawn, not when the user closes the dialog.
 */
export async function pluginsGetPlugins(): Promise<void> {
  state.opened?.abort();
  const opened = new AbortController();
  state.opened = opened;
  const close = (): void => opened.abort();
  // A backdrop still in the document is used again, so that there are never two elements with this
  // id from here.
  const backdrop = document.getElementById('pluginCatalogue') ?? document.createElement('div');
  backdrop.id = 'pluginCatalogue';
  const box = Object.assign(document.createElement('div'), { className: 'q-dlg qp-cat' });
  box.ariaLabel = translateText('Get plugins');
  // The download isn't tied to the signal and goes on after a close. Without this check its late
  // answer would still be drawn into a box that was closed or replaced.
  const show = (list: TemplateResult): void => {
    if (!opened.signal.aborted) draw(box, content(list, close));
  };
  // The box is still empty here. fillCatalogue asks for the first drawing before its first await,
  // so the head with its close button follows in the same task.
  openModal(backdrop, box, { signal: opened.signal, dismiss: close, firstControl: '.qp-cat-close' });
  await fillCatalogue(show);
}

/**
 * The head and the foot are drawn around whatever the list holds, so the user can close the dialog
 * while it loads and after a failure.
 */
const content = (list: TemplateResult, close: () => void) => html`
  <div class="q-dlg-head">
    <h2 class="q-dlg-title">${translateText('Get plugins')}</h2>
    <button type="button" class="ui-icon-btn qp-cat-close" aria-label=${translateText('Close')} @click=${close}>
      ${icon('close')}
    </button>
  </div>
  <div class="qp-cat-list">
    ${list}
    <div class="qp-cat-foot">${submitHint()}</div>
  </div>
`;

/**
 * Goes from the loading note to the rows, to the note that there are none, or to the failure. "Try
 * again" calls this again with the same `show`, so a retry in a closed dialog draws nothing
 * either.
 */
async function fillCatalogue(show: (list: TemplateResult) => void): Promise<void> {
  show(html`<p class="ui-empty" role="status">${translateText('Loading…')}</p>`);
  try {
    // Both are needed before a row can be drawn: the entries, and the manager that knows the
    // installed versions. If either fails, the user gets the failure with its retry button.
    const [manager, { entries }] = await Promise.all([pluginManager(), fetchPluginCatalog(fetch)]);
    // Holds the entry objects of this one download. The rows are drawn anew from it, so several
    // installs can run at once and each keeps its own mark.
    const installing = new Set<PluginCatalogEntry>();
    const fill = (): void => show(entries.length > 0 ? html`${entries.map(row)}` : nonePublished());
    const row = (entry: PluginCatalogEntry) =>
      catalogueRow(
        entry,
        installButton(manager, entry, installing.has(entry), () => install(entry)),
      );
    // The mark is drawn before the wait, which disables the button against a second click.
    // Afterwards the button is worked out from the installed version again, so an install that
    // came to nothing offers the same step as before.
    async function install(published: PluginCatalogEntry): Promise<void> {
      installing.add(published);
      fill();
      await installFromLink(published.url, published);
      installing.delete(published);
      fill();
    }
    fill();
  } catch (error) {
    const text = `${errorText(error)} ${translateText('Check the connection and try again.')}`;
    show(html`
      <div class="ui-empty qp-empty">
        <p role="alert">${text}</p>
        <button type="button" class="ui-btn" @click=${() => fillCatalogue(show)}>${translateText('Try again')}</button>
      </div>
    `);
  }
}

const nonePublished = () => html`<p class="ui-empty">${translateText('No plugins are published yet.')}</p>`;

function installButton(
  manager: PluginManager,
  published: PluginCatalogEntry,
  isInstalling: boolean,
  install: () => unknown,
) {
  // The version is undefined for a plugin that isn't installed. The step is also the key into
  // `labels`, so a new step needs a label there.
  const step = catalogButtonState(published, manager.find(published.id)?.manifest?.version);
  const labels = {
    install: translateText('Install'),
    update: translateText('Update'),
    installed: translateText('Installed'),
  };
  return html`
    <button type="button" class="ui-btn ${step === 'installed' ? '' : 'primary'}" ?disabled=${isInstalling || step === 'installed'}
      @click=${install}>${isInstalling ? translateText('Installing…') : labels[step]}</button>
  `;
}

function catalogueRow(entry: PluginCatalogEntry, button: TemplateResult) {
  const { id, name, version, description, permissions, hosts, community } = entry;
  // The hosts make up one part, after the permissions. Without hosts that part is an empty text,
  // which metaLine leaves out.
  const asks = [...permissions.map((permission) => translateText(permissionText(permission))), hosts.join(', ')];
  return html`
    <article class="qp-cat-row" aria-label=${name}>
      ${svgIcon(pluginIconSvg(entry.icon, 22))}
      <h3 class="qp-name">${name} <span class="qp-version">${version}</span></h3>
      ${button}
      <div class="qp-cat-details">
        ${description ? html`<p class="qp-description">${description}</p>` : nothing} ${metaLine(asks)}
        ${community ? metaLine([translateText('Community plugin'), entry.author, licenseText(entry.license)]) : nothing}
        ${
          community && services.account
            ? html`<button type="button" class="ui-btn quiet qp-report" @click=${() => reportPluginToMaker(id, name)}>
                ${translateText('Report')}
              </button>`
            : nothing
        }
      </div>
    </article>
  `;
}

/**
 * Empty parts vanish with their separator: a community plugin without an author gives "Community
 * plugin · Proprietary". With nothing left there is no paragraph at all.
 */
function metaLine(parts: string[]) {
  const text = parts.filter(Boolean).join(' · ');
  return text ? html`<p class="qp-meta">${text}</p>` : nothing;
}

/**
 * A missing license counts as proprietary, like every kind but `open`. An open one named MIT gives
 * "Open source (MIT)", one without a name just "Open source".
 */
function licenseText(license: PluginLicense | null): string {
  if (license?.kind !== 'open') return translateText('Proprietary');
  return translateText('Open source') + (license.name ? ` (${license.name})` : '');
}
