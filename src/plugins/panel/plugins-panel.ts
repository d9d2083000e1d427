/** The plugins panel: all plugins, ways to get more of them, and the panes that they show. */
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { draw, html, type TemplateResult } from '../../ui/markup';
import { closePanel, isPanelOpen } from '../../ui/sheets';
import { speakerLine } from '../../ui/speaker';
import { speakerOf } from '../plugin-words';
import { pluginLogListeners, pluginManager } from '../running';
import { hasPluginCatalogue, submitHint } from './catalogue-dialog';
import { canOpenFolder } from './install';
import { isLogOpen, pluginList } from './plugin-cards';
import { loadedManager, shownPane, showView, toolListeners, toolsChanged } from './shown-tools';
import './plugins-panel.css';

const state = moduleState(() => ({ loadFailure: '' }));

export async function openPluginsPanel(): Promise<void> {
  state.loadFailure = '';
  showView();
  drawPanel();
  try {
    await pluginManager();
  } catch (error) {
    recordError(error, 'load-plugins');
    state.loadFailure = errorText(error);
    drawPanel();
  }
}

export const closePluginsPanel = (): void => closePanel('pluginsPanel');

/** From a pane to the list of plugins, and from there out of the panel. */
export function pluginsPanelBack(): void {
  if (shownPane()) showView();
  else closePluginsPanel();
}

function drawPanel(): void {
  const panel = document.getElementById('pluginsPanel');
  const body = document.getElementById('pluginsBody');
  if (!panel || !body) return;
  const hadFocus = panel.contains(document.activeElement);
  const movedLogs = new Set([...body.querySelectorAll('.qp-log')].filter((log) => !isAtEnd(log)));
  const pane = shownPane();
  const isHidden: Record<string, boolean> = {
    pluginsListTitle: pane !== undefined,
    pluginsToolbar: pane !== undefined,
    pluginsGetBtn: !hasPluginCatalogue(),
    pluginsOpenFolderBtn: !canOpenFolder(),
  };
  for (const [id, hidden] of Object.entries(isHidden)) document.getElementById(id)?.toggleAttribute('hidden', hidden);
  draw('pluginsPaneTitle', html`${speakerLine(pane && speakerOf(pane.plugin))}${pane?.title}`);
  draw(body, pane ? html`${pane.element}` : html`<div class="qp-home">${home()}</div>`);
  pane?.draw();
  for (const log of body.querySelectorAll('.qp-log')) if (!movedLogs.has(log)) log.scrollTop = log.scrollHeight;
  if (hadFocus && !panel.contains(document.activeElement)) panel.focus({ preventScroll: true });
}

/** Who has scrolled back in a log wants to read there. */
const isAtEnd = ({ scrollTop, scrollHeight, clientHeight }: Element): boolean =>
  scrollHeight - clientHeight - scrollTop < 4;

function home(): TemplateResult {
  const manager = loadedManager();
  if (manager) return manager.entries.length > 0 ? pluginList(manager) : noPlugins();
  const { loadFailure: error } = state;
  const text = error ? translateText('The plugins could not be loaded: {error}', { error }) : translateText('Loading…');
  return html`<p class="ui-empty" role="status">${text}</p>`;
}

const noPlugins = () => html`
  <div class="ui-empty qp-empty">
    <p>
      ${
        hasPluginCatalogue()
          ? translateText(
              'Plugins add tools to the map. Press Get plugins to install ready-made ones with a tap. Anyone can write one and share it as a .quarlplugin file: install it with Import, from a link, or open a plugin folder you are working on.',
            )
          : translateText(
              'Plugins add tools to the map. Anyone can write one and share it as a .quarlplugin file: install it with Import or from a link.',
            )
      }
    </p>
    ${submitHint()}
  </div>
`;

toolListeners.add(drawPanel);
pluginLogListeners.add((id) => {
  const entry = loadedManager()?.find(id);
  if (entry && isLogOpen(entry) && isPanelOpen('pluginsPanel')) toolsChanged();
});
