/** The buttons at the left edge of the desktop workspace, which open the panels beside it. */
import { translateText } from '../../core/i18n/translation';
import { draw, html, icon, nothing } from '../../ui/markup';
import { findPageAction, markWhileLoading, runPageAction } from '../../ui/page-actions';
import { closeFlyout } from './flyout';
import { closeSidePanel, dockedPanel } from './side-panels';

type RailItem = {
  id: string;
  label: string;
  icon: string;
  /** The page action that opens the first of the panels, or does all there is to do. */
  open: string;
  panels?: string[];
  hint?: string;
};

const upperItems = (): RailItem[] => [
  { id: 'menu', label: translateText('Menu'), icon: 'menu', open: 'toggleDrawer', panels: ['drawer'] },
  {
    id: 'layers',
    label: translateText('Layers'),
    icon: 'map_layers',
    open: 'openLayersPanel',
    panels: ['layersPanel'],
    hint: 'Ctrl L',
  },
  {
    id: 'items',
    label: translateText('Map Items'),
    icon: 'map_items',
    open: 'openObjPanel',
    panels: ['objPanel'],
    hint: 'Ctrl O',
  },
  {
    id: 'saved',
    label: translateText('Saved Maps'),
    icon: 'folder',
    open: 'openSavedMapsPanel',
    panels: ['savedMapsPanel'],
  },
  {
    id: 'offline',
    label: translateText('Offline'),
    icon: 'offline_tiles',
    open: 'openMapDataPanel',
    panels: ['mapDataPanel'],
  },
  { id: 'team', label: translateText('Team'), icon: 'team', open: 'openTeamPanel', panels: ['teamPanel'] },
  {
    id: 'sync',
    label: translateText('Team Sync'),
    icon: 'online_mode',
    open: 'openTeamSyncPanel',
    panels: ['teamSyncPanel', 'teamChatPanel'],
  },
  { id: 'gear', label: translateText('Gear List'), icon: 'gear_pack', open: 'openGearPanel', panels: ['gearPanel'] },
];
const lowerItems = (): RailItem[] => [
  { id: 'help', label: translateText('Help'), icon: 'help', open: 'openHelp', panels: ['helpPanel'] },
  {
    id: 'settings',
    label: translateText('Settings'),
    icon: 'settings',
    open: 'openSettings',
    panels: ['settingsModal'],
    hint: 'Ctrl ,',
  },
  { id: 'account', label: translateText('Account'), icon: 'account_circle', open: 'openAccountCard' },
];

const isDocked = ({ panels }: RailItem): boolean => panels?.includes(dockedPanel() ?? '') ?? false;

function toggle(item: RailItem): void {
  closeFlyout();
  void (isDocked(item) ? closeSidePanel(dockedPanel() ?? '') : runPageAction(item.open));
}

export function toggleRailEntry(id: string): void {
  const item = [...upperItems(), ...lowerItems()].find((entry) => entry.id === id);
  if (item) toggle(item);
}

const railButton = (item: RailItem) => html`
  <button
    type="button"
    class=${`dsk-btn ${isDocked(item) ? 'on' : ''}`}
    data-rail=${item.id}
    data-tip=${item.hint ? `${item.label}   ${item.hint}` : nothing}
    aria-pressed=${item.panels ? String(isDocked(item)) : nothing}
    @click=${({ currentTarget }: Event) => {
      markWhileLoading(currentTarget as Element, item.open);
      toggle(item);
    }}
  >
    ${icon(item.icon, 22)}<span class="dsk-label">${item.label}</span>
  </button>
`;

const railGroup = (items: RailItem[]) => {
  const present = items.filter(({ open }) => findPageAction(open));
  return present.length > 0 ? html`<div class="dsk-group">${present.map(railButton)}</div>` : nothing;
};

export function drawRail(): void {
  const [menu, ...panels] = upperItems();
  draw('dskRail', html`${railGroup([menu])} ${railGroup(panels)} ${railGroup(lowerItems())}`);
}
