/** The panel of the pack list: what to take, what it weighs, and what is packed already. */
import { foldText } from '../../core/i18n/search-text';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { qConfirm } from '../../ui/dialogs';
import { draw, html, repeat } from '../../ui/markup';
import { joinDetails, recordBadge, recordRow } from '../../ui/records/record-row';
import { closePanel, openPanel } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import { editGearItem, leaveGearForm } from './gear-form';
import { type GearItem, gearList } from './gear-list';
import { baseGearWeight, formatGearWeight, sumGearWeights } from './gear-weights';
import './gear-panel.css';

const otherColor = '#64748b';
/** In the order of the list. */
const categoryColors = new Map([
  ['Essentials', '#ef4444'],
  ['Shelter', '#f59e0b'],
  ['Sleep System', '#a855f7'],
  ['Clothing', '#818cf8'],
  ['Cooking', '#f97316'],
  ['Water', '#38bdf8'],
  ['Navigation', '#22c55e'],
  ['First Aid', '#dc2626'],
  ['Electronics', '#facc15'],
  ['Personal', '#ec4899'],
  ['Other', otherColor],
]);

/** Imported items bring categories of their own. */
const headingOf = ({ category }: GearItem): string => (categoryColors.has(category) ? category : 'Other');

/**
 * The filter is kept as foldText returns it, so isListed has to fold just the texts of the item.
 */
const state = moduleState(() => ({ filter: '' }));

export function openGearPanel(): void {
  openPanel('gearPanel');
  const field = document.getElementById('gearFilter') as HTMLInputElement | null;
  if (field) field.value = '';
  // Drops the filter of the last visit along with the text in the field, and draws what the list
  // already holds. While nothing is loaded, this draws nothing.
  filterGear('');
  // Set before load(), so that the loaded list is drawn when it arrives.
  gearList.onChange(renderGearList);
  void gearList.load();
}

export function closeGearPanel(): void {
  leaveGearForm();
  closePanel('gearPanel');
}

export function filterGear(text: string): void {
  state.filter = foldText(text.trim());
  renderGearList();
}

/**
 * An empty filter lists every item, as any text includes ''. The category is matched as it was
 * imported: "boat" finds an item that stands under Other.
 */
const isListed = ({ name, notes, category }: GearItem): boolean =>
  [name, notes, category].some((text) => foldText(text).includes(state.filter));

export function renderGearList(): void {
  const items = gearList.items();
  // Null means not loaded, which differs from empty: going on would tell users that they have no
  // gear when the reading has failed.
  if (!items) return;
  const listed = items.filter(isListed);
  showSummary(items, listed);
  draw('gearList', listed.length > 0 ? groupedItems(listed) : emptyList(items.length === 0));
}

/**
 * The count and the base weight are of all items, the total is of the filtered ones. With 64 oz in
 * the pack and a worn item of 16 oz that alone passes the filter, it reads Base 4 lb 0.0 oz and
 * Total 1 lb 0.0 oz.
 */
function showSummary(items: GearItem[], listed: GearItem[]): void {
  const count = translatePlural('{gearItems} item', '{gearItems} items', items.length, { gearItems: items.length });
  draw('gearTotalItems', html`${count}`);
  const weights = {
    formatWeight: formatGearWeight(baseGearWeight(items)),
    formatWeight2: formatGearWeight(sumGearWeights(listed)),
  };
  const text = items.length > 0 ? translateText('Base: {formatWeight} · Total: {formatWeight2}', weights) : '0 oz';
  draw('gearTotalWeight', html`${text}`);
}

const emptyList = (hasNoGear: boolean) => html`
  <p class="ui-empty">
    ${
      hasNoGear
        ? html`${translateText('No gear yet.')}<br />${translateText('Tap Add to start your pack list.')}`
        : translateText('No gear matches the filter.')
    }
  </p>
`;

function groupedItems(listed: GearItem[]) {
  // Starts from the known categories, so the groups come in the order of categoryColors; those
  // without items are dropped below. headingOf gives an item exactly one heading, so none is shown
  // twice or lost, and within a group the order of the list stays.
  const groups = [...categoryColors.keys()].map((category) => ({
    category,
    items: listed.filter((item) => headingOf(item) === category),
  }));
  return html`${groups
    .filter(({ items }) => items.length > 0)
    .map(
      ({ category, items }) => html`
      <h3 class="ui-section-title">${category} (${items.length}) · ${formatGearWeight(sumGearWeights(items))}</h3>
      <ul class="ui-group record-rows" role="list">
        ${repeat(items, ({ id }) => id, gearRow)}
      </ul>
    `,
    )}`;
}

function gearRow(item: GearItem) {
  const { id, name, checked } = item;
  // Takes the new state from the checkbox itself, as `checked` is that of the last drawing.
  const tick = ({ target }: Event) => void gearList.update(id, { checked: (target as HTMLInputElement).checked });
  return recordRow({
    look: checked ? 'gear-checked' : '',
    control: html`
      <label class="gear-check">
        <input type="checkbox" aria-label=${name} .checked=${checked} @change=${tick} />
      </label>
    `,
    picture: { icon: 'gear_pack', color: categoryColors.get(item.category) ?? otherColor },
    name,
    details: details(item),
    edit: () => editGearItem(id),
    remove: () => deleteGearItem(id),
  });
}

/**
 * Parts that would say nothing are passed as false: two pieces of 2 lb in the pack give "2 lb" and
 * "x2", without a badge. The weight stays that of one piece.
 */
const details = ({ weight, unit, qty, worn, notes }: GearItem) =>
  joinDetails([weight > 0 && `${weight} ${unit}`, qty > 1 && `x${qty}`, worn !== 'pack' && recordBadge(worn), notes]);

export async function deleteGearItem(id: GearItem['id']): Promise<void> {
  const item = gearList.find(id);
  if (!item) return;
  const question = translateText('Remove "{v}" from your pack list?', { v: item.name || translateText('this item') });
  const title = translateText('Delete gear item');
  // The list may change while the question is open, so the removal goes by the id and not by the
  // item found before.
  if (!(await qConfirm(question, { title, okLabel: translateText('Delete'), danger: true }))) return;
  void gearList.remove(id);
  document.getElementById('gearPanel')?.focus({ preventScroll: true }); // the button is gone
}

export function clearGearChecks(): void {
  // Works on the whole list, so items that the filter hides are unchecked too.
  void gearList.change((items) => items.map((item) => ({ ...item, checked: false })));
  showToast(translateText('All items unchecked'));
}
