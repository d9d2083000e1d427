/** The tools of running plugins in the Tools sheet and the drawer. */
import { draw, html } from '../../ui/markup';
import { runPageAction } from '../../ui/page-actions';
import { listLaunchers, type PluginLauncher, toolListeners } from './shown-tools';

/** The tool can show something in the place of the menu. */
const closeAndRun = (closeMenu: string, run: () => void) => (): void => {
  void runPageAction(closeMenu);
  run();
};

const sheetButton = ({ label, tooltip, enabled, icon, run }: PluginLauncher) => html`
  <button type="button" class="tools-btn qp-tool" title=${tooltip} ?disabled=${!enabled}
    @click=${closeAndRun('closeAddMenu', run)}>
    ${icon(18)}<span class="tools-label">${label}</span>
  </button>
`;

const drawerRow = ({ label, tooltip, enabled, checked, icon, run }: PluginLauncher) => html`
  <button type="button" class="ui-row drawer-action qp-drawer-tool ${checked ? 'active' : ''}" title=${tooltip}
    ?disabled=${!enabled} @click=${closeAndRun('closeDrawer', run)}>
    ${icon(18)}<span class="ui-row-text">${label}</span>
  </button>
`;

toolListeners.add(() => {
  const launchers = listLaunchers();
  draw('pluginSheetTools', html`${launchers.map(sheetButton)}`);
  draw('pluginDrawerTools', html`${launchers.map(drawerRow)}`);
});
