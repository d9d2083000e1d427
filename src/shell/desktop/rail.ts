/** The buttons at the left edge of the desktop workspace, which open the panels beside it. */
import { draw, html, icon, nothing } from '../../ui/markup';
import { markWhileLoading, runPageAction } from '../../ui/page-actions';
import { type MenuEntryId, pickEntries } from '../menu-entries';
import { closeFlyout } from './flyout';
import { closeDockedPanel, dockedEntry, hasSidePanel } from './side-panels';

/**
 * The order counts beyond the drawing: when several side panels open at once on the desktop, the
 * one whose entry comes later here stays.
 */
const railGroups: MenuEntryId[][] = [
  ['menu'],
  ['layers', 'items', 'saved', 'offline', 'team', 'sync', 'gear'],
  ['help', 'settings', 'account'],
];
type RailItem = ReturnType<typeof pickEntries>[number];

/**
 * Also the list in which the Ctrl keys of the rail are looked up.
 */
export const railOrder = railGroups.flat();

/** Opens its panel, or closes what stands beside the map for it. */
export function toggleRailEntry({ id, call: [action] }: RailItem): void {
  closeFlyout();
  // The docked entry is compared at the moment of the press. With nothing docked it is undefined,
  // so the entry's own action runs.
  void (dockedEntry() === id ? closeDockedPanel() : runPageAction(action));
}

/**
 * An entry without a side panel gets no aria-pressed at all, since it has no lasting state to
 * report. The button is marked as loading before its action starts.
 */
const railButton = (item: RailItem) => html`
  <button
    type="button"
    class=${`dsk-btn ${dockedEntry() === item.id ? 'on' : ''}`}
    data-rail=${item.id}
    data-tip=${item.key ? `${item.label}   ${item.key}` : nothing}
    aria-pressed=${hasSidePanel(item.id) ? String(dockedEntry() === item.id) : nothing}
    @click=${({ currentTarget }: Event) => {
      markWhileLoading(currentTarget as Element, item.call[0]);
      toggleRailEntry(item);
    }}
  >
    ${icon(item.icon, 22)}<span class="dsk-label">${item.label}</span>
  </button>
`;

export function drawRail(): void {
  // Groups left without entries are dropped, so that no empty box is drawn for them.
  const groups = railGroups.map(pickEntries).filter((group) => group.length > 0);
  draw('dskRail', html`${groups.map((group) => html`<div class="dsk-group">${group.map(railButton)}</div>`)}`);
}
