/** The panels that dock beside the map: one at a time. */
import { moduleState } from '../../core/module-state';
import { runPageAction } from '../../ui/page-actions';
import { isDesktopLayout, isPanelOpen } from '../../ui/sheets';

/** Of several that are open, the last in this order stays. */
const sidePanelIds = [
  'drawer',
  'layersPanel',
  'objPanel',
  'savedMapsPanel',
  'mapDataPanel',
  'teamPanel',
  'teamSyncPanel',
  'gearPanel',
  'helpPanel',
  'settingsModal',
  'teamChatPanel',
  'addObjMenu',
  'measurePanel',
  'pluginsPanel',
];

const state = moduleState(() => ({ kept: undefined as string | undefined }));

/** The panel beside the map. */
export const dockedPanel = (): string | undefined => state.kept;

export const closeSidePanel = (id: string): Promise<unknown> =>
  runPageAction(document.getElementById(id)?.dataset.close ?? '');

export function enforceOneSidePanel(): void {
  const open = sidePanelIds.filter(isPanelOpen);
  const newcomer = open.length === 2 ? open.find((id) => id !== state.kept) : undefined;
  const kept = isDesktopLayout() ? (open.includes(state.kept ?? '') && newcomer) || open.at(-1) : open[0];
  state.kept = kept;
  document.documentElement.classList.toggle('dsk-side-open', isDesktopLayout() && kept !== undefined);
  if (isDesktopLayout()) for (const id of open) if (id !== kept) void closeSidePanel(id);
}

/** Panels are opened by actions of many features, and some are made when they are first opened. */
export function watchSidePanels(changed: () => void): void {
  const observer = new MutationObserver(() => {
    observePanels();
    changed();
  });
  const observePanels = (): void => {
    for (const id of sidePanelIds) {
      const panel = document.getElementById(id);
      if (panel) observer.observe(panel, { attributeFilter: ['class'] });
    }
  };
  observer.observe(document.body, { childList: true });
  observePanels();
}
