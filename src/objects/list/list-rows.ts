/** The rows of the list of map items: headers of groups, and items. */
import { formatCoordinate } from '../../core/geo/coordinate-format';
import { markForTranslation, translateText } from '../../core/i18n/translation';
import { html, icon, nothing, type TemplateResult } from '../../ui/markup';
import { isDesktopLayout } from '../../ui/sheets';
import { assignmentStatusLine } from '../store/assignments';
import { toggleFolderVisibility } from '../store/folders';
import { areaColor } from '../store/item-colors';
import { printAssignments } from '../store/item-hooks';
import { changeItems } from '../store/local-changes';
import type { MapObject, SearchPeriod } from '../store/map-object';
import { isAssignmentKind, kindOf, kindTitle, listIconOf } from '../store/object-kinds';
import { findObject } from '../store/object-store';
import { objectDisplayColor, toggleSearchPeriodVisibility } from '../store/search-periods';
import { printOpPeriodChoice } from './assignment-printing';
import { deleteFolderById, promptCreateFolder } from './folder-dialogs';
import { goToObject } from './go-to-object';
import type { ListEntry } from './list-entries';
import { closeObjPanel, openObjectMenu } from './object-menu';
import { bulkOpPeriod, deleteOpPeriod } from './period-dialogs';

/** Others don't see what this device hides. */
export function toggleObjectVisibility(id: unknown): void {
  const item = findObject(id);
  // An id that is no longer in the store changes nothing.
  if (item) changeItems([item], { visible: !item.visible }, { isOwn: true });
}

/** What the choices of the edit dialog store. */
const clueInstructions = new Map<unknown, string>([
  ['collect', markForTranslation('Collect')],
  ['mark', markForTranslation('Mark')],
  ['ignore', markForTranslation('Ignore')],
]);

/** Of these choices, the edit dialog stores the label as shown. */
const isLow = (priority: unknown): boolean => priority === 'Low' || priority === translateText('Low');

/** The line under the item's name. */
export function itemDetails({ type, latlng, latlngs, sar, clue }: MapObject): string {
  // A clue without instructions goes on to the general cases below.
  if (type === 'clue' && clue?.instructions) {
    // The stored value “collect” is shown by its label “Collect”, translated only now so that it
    // follows the language. A value that isn't in the map is used as its own label.
    const instructions = translateText(clueInstructions.get(clue.instructions) ?? String(clue.instructions));
    return [instructions, clue.location].filter(Boolean).join(' · ');
  }
  if (sar) {
    // Low priority is left unsaid. With “High” and the resource “K9” the line reads “Pri: High ·
    // K9”, with “Low” just “K9”.
    const priority = sar.Priority && !isLow(sar.Priority) ? `Pri: ${sar.Priority}` : '';
    const parts = [assignmentStatusLine(sar), priority, sar.Resource].filter(Boolean);
    // An assignment with nothing filled in doesn't return here, so it gets its number of points or
    // its coordinates instead of an empty line.
    if (parts.length > 0) return parts.join(' · ');
  }
  // Points come before the position, so an item that has both shows its kind and, for example, “12
  // pts”.
  if (latlngs) return `${kindTitle(type)} · ${latlngs.length} pts`;
  return latlng ? formatCoordinate(latlng) : '';
}

/**
 * The result is put into a style attribute, so only `#` with 3 to 8 hex digits gets through.
 * “red”, `undefined` or text with a semicolon gives the fallback.
 */
const safeColor = (color: unknown, fallback: string): string =>
  /^#[0-9a-f]{3,8}$/i.test(String(color)) ? String(color) : fallback;

/**
 * An assignment may take its colour from elsewhere than its own field, which `objectDisplayColor`
 * settles. Either way, a value that doesn't fit gives the colour of the kind.
 */
const itemColor = (item: MapObject): string =>
  safeColor(isAssignmentKind(item.type) ? objectDisplayColor(item) : item.color, kindOf(item.type).color);

/**
 * The list view also uses this for the rows that stand in the period, so header and items match.
 */
export const periodColor = ({ color }: SearchPeriod): string => safeColor(color, areaColor);

/**
 * Icon and pressed state are those of the moment of drawing. A click only calls `toggle`; the
 * button looks different once the list is drawn again with the new value.
 */
const visibilityButton = (visible: boolean, toggle: () => void) => html`
  <button
    type="button"
    class="ui-icon-btn obj-eye"
    title=${translateText('Toggle visibility')}
    aria-pressed=${visible}
    @click=${toggle}
  >
    ${icon(visible ? 'visibility' : 'visibility_off')}
  </button>
`;

/**
 * The button shows nothing but an icon, so the title is its only text. What `run` returns isn't
 * waited for.
 */
const headerButton = (glyph: string, title: string, run: () => unknown) => html`
  <button type="button" class="ui-icon-btn" title=${title} @click=${run}>${icon(glyph)}</button>
`;

const header = (name: string, count: number) =>
  html`<h3 class="obj-name">${name} <span class="obj-count">(${count})</span></h3>`;

/**
 * The callbacks hold the period's id, not the period, so each action looks it up when it is
 * clicked. The print button is there only while something is connected to `printAssignments`.
 */
const periodHeader = (period: SearchPeriod, count: number) => html`
  ${visibilityButton(period.visible, () => toggleSearchPeriodVisibility(period.id))}
  <span class="obj-group-icon"><span class="obj-dot" style="--obj-color:${periodColor(period)}"></span></span>
  ${header(period.name, count)}
  ${
    printAssignments.exists()
      ? headerButton('print', translateText('Print every assignment in this period'), () =>
          printOpPeriodChoice(period.id),
        )
      : nothing
  }
  ${headerButton('tools', translateText('Change every assignment in this period'), () => bulkOpPeriod(period.id))}
  ${headerButton('delete', translateText('Delete search period'), () => deleteOpPeriod(period.id))}
`;

/** A panel that covers the middle of the map makes way for the item. */
function showOnMap(item: MapObject): void {
  const panel = document.getElementById('objPanel')?.getBoundingClientRect();
  // In a window 1000 wide, a panel from 0 to 360 leaves the middle at 500 free and stays open. In
  // one 390 wide, a panel from 0 to 390 covers the middle at 195 and is closed. This comes before
  // `goToObject`, which fits the item into what the panels leave uncovered.
  if (panel && panel.left < innerWidth / 2 && panel.right > innerWidth / 2) closeObjPanel();
  goToObject(item);
}

/**
 * The eye and the menu pass the id on, while the name button takes the item as drawn. The menu is
 * given `currentTarget`, the button itself, because a click can land on the icon inside it; the
 * menu is placed by that button and gives the focus back to it.
 */
const itemRow = (item: MapObject) => html`
  ${visibilityButton(item.visible, () => toggleObjectVisibility(item.id))}
  <button type="button" class="obj-go" @click=${() => showOnMap(item)}>
    <span class="obj-kind" style="--obj-color:${itemColor(item)}">${icon(listIconOf(item.type))}</span>
    <span class="obj-text">
      <span class="obj-name">${item.name}</span>
      <span class="obj-details">${itemDetails(item)}</span>
    </span>
  </button>
  <button
    type="button"
    class="ui-icon-btn obj-menu-btn"
    title=${translateText('More options')}
    aria-haspopup="menu"
    @click=${({ currentTarget }: Event) => openObjectMenu(item.id, currentTarget as HTMLElement)}
  >
    ${icon('overflow')}
  </button>
`;

/**
 * The hint depends on the layout: the wide one names the place of the tools and a key, the other
 * the path through the menu.
 */
const noItems = () => html`
  <span class="obj-text">
    <span class="obj-name">${translateText('No items yet.')}</span>
    <span class="obj-details">
      ${
        isDesktopLayout()
          ? translateText('Pick a tool on the right, or press 2 to place a marker.')
          : `${translateText('Tools')} ▸ ${translateText('Marker')}`
      }
    </span>
  </span>
`;

/**
 * Gives only what is inside a row. The row element, with its key, place and group colour, is made
 * by the list view. A new kind of entry needs a case here, or its row would have no content.
 */
export function entryContent(entry: ListEntry): TemplateResult {
  switch (entry.kind) {
    case 'no-items':
      return noItems();
    case 'period':
      // The title of all periods is part of the first period's row. It is no entry of its own and
      // doesn't count as a row.
      return html`
        ${entry.isFirst ? html`<h3 class="obj-periods-title">${translateText('Search periods')}</h3>` : nothing}
        ${periodHeader(entry.period, entry.count)}
      `;
    case 'clues-title':
      return html`<span class="obj-group-icon">${icon('clue')}</span> ${header(translateText('Clues'), entry.count)}`;
    case 'folder': {
      // Both callbacks below keep this id, whatever the entries are by the time of the click.
      const { id, name, visible } = entry.folder;
      return html`
        ${visibilityButton(visible, () => toggleFolderVisibility(id))}
        <span class="obj-group-icon">${icon('folder')}</span>
        ${header(name, entry.count)}
        ${headerButton('delete', translateText('Delete folder'), () => deleteFolderById(id))}
      `;
    }
    case 'item':
      // A clue that is listed twice looks the same in both places: the group makes a difference
      // only to the row around it.
      return itemRow(entry.item);
    case 'new-folder':
      return html`<button type="button" class="obj-go" @click=${promptCreateFolder}>
        <span class="obj-group-icon">${icon('add')}</span><span class="obj-name">${translateText('New Folder')}</span>
      </button>`;
  }
}
