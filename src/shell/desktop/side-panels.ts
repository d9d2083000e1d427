/**
 * The panels that dock beside the map, one at a time. Such a panel says `data-side-panel` in its markup, with the id of
 * the rail's entry that it belongs to, if any.
 */
import { moduleState } from '../../core/module-state';
import { runPageAction } from '../../ui/page-actions';
import { isDesktopLayout } from '../../ui/sheets';

const findSidePanels = () => [...document.querySelectorAll<HTMLElement>('[data-side-panel]')];

const state = moduleState(() => ({ docked: undefined as HTMLElement | undefined }));

const close = (panel?: HTMLElement): Promise<unknown> => runPageAction(panel?.dataset.close ?? '');

/** The rail's entry whose panel is beside the map. */
export const dockedEntry = (): string | undefined => state.docked?.dataset.sidePanel;
export const closeDockedPanel = (): Promise<unknown> => close(state.docked);

export const hasSidePanel = (entry: string): boolean =>
  findSidePanels().some(({ dataset }) => dataset.sidePanel === entry);

/** In the order of the rail. Then come second panels of its entries, and then those without an entry. */
function openSidePanels(railOrder: readonly string[]): HTMLElement[] {
  const panels = findSidePanels();
  const placeOf = (panel: HTMLElement): number => {
    const entry = panel.dataset.sidePanel ?? '';
    if (!railOrder.includes(entry)) return railOrder.length + 1;
    const isFirst = panel === panels.find(({ dataset }) => dataset.sidePanel === entry);
    return isFirst ? railOrder.indexOf(entry) : railOrder.length;
  };
  return panels.filter(({ classList }) => classList.contains('open')).sort((a, b) => placeOf(a) - placeOf(b));
}

/** The newcomer stays, or the last of several that opened at once. */
export function enforceOneSidePanel(railOrder: readonly string[]): void {
  const open = openSidePanels(railOrder);
  const before = open.find((panel) => panel === state.docked);
  const newcomer = before && open.length === 2 ? open.find((panel) => panel !== before) : undefined;
  state.docked = isDesktopLayout() ? (newcomer ?? open.at(-1)) : open[0];
  document.documentElement.classList.toggle('dsk-side-open', isDesktopLayout() && state.docked !== undefined);
  if (isDesktopLayout()) for (const panel of open) if (panel !== state.docked) void close(panel);
}

/** Panels are opened by actions of many features. */
export function watchSidePanels(changed: () => void): void {
  const observer = new MutationObserver(changed);
  for (const panel of findSidePanels()) observer.observe(panel, { attributeFilter: ['class'] });
}
