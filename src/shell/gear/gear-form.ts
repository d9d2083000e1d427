/** The form for one item of the pack list. */
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { choose, dropKeptChoices } from '../../objects/editor/choices';
import { control, element } from '../../objects/editor/form-elements';
import { showToast } from '../../ui/toasts';
import { addGear, type GearFields, type GearItem, gearItems, readGearFields, updateGear } from './gear-list';

const state = moduleState(() => ({
  /** Null while an item is added. */
  editedId: null as number | null,
  opener: null as Element | null,
}));

const newItem = { name: '', category: 'Essentials', weight: 0, unit: 'oz', qty: 1, worn: 'pack', notes: '' };

function openForm(title: string, item: typeof newItem): void {
  const form = element('gearForm');
  state.opener = document.activeElement;
  dropKeptChoices(form);
  element('gearFormTitle').textContent = title;
  control('gearName').value = item.name;
  choose(control<HTMLSelectElement>('gearCategory'), item.category);
  control('gearWeight').value = String(item.weight || '');
  choose(control<HTMLSelectElement>('gearWeightUnit'), item.unit);
  control('gearQty').value = String(item.qty);
  choose(control<HTMLSelectElement>('gearWorn'), item.worn);
  control('gearNotes').value = item.notes;
  form.hidden = false;
  element('gearPanel').addEventListener('keydown', leaveOnEscape);
  control('gearName').focus({ preventScroll: true });
}

/** The page's own Escape would close the whole panel. */
function leaveOnEscape(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || element('gearForm').hidden) return;
  event.preventDefault();
  closeGearForm();
}

export function openGearAddForm(): void {
  state.editedId = null;
  openForm(translateText('Add Gear Item'), newItem);
}

export function editGearItem(id: GearItem['id']): void {
  const item = gearItems()?.find((candidate) => candidate.id === id);
  if (!item) return;
  state.editedId = id;
  openForm(translateText('Edit Gear Item'), item);
}

const readForm = (): Omit<GearFields, 'checked'> | null => {
  const fields = readGearFields({
    name: control('gearName').value,
    category: control('gearCategory').value,
    weight: control('gearWeight').value,
    unit: control('gearWeightUnit').value,
    qty: control('gearQty').value,
    worn: control('gearWorn').value,
    notes: control('gearNotes').value,
  });
  if (!fields) return null;
  const { checked: _, ...entered } = fields;
  return entered;
};

export function saveGearItem(): void {
  const fields = readForm();
  if (!fields) {
    showToast(translateText('Name is required'), { type: 'warn' });
    control('gearName').focus();
    return;
  }
  const { editedId } = state;
  void (editedId === null ? addGear([{ ...fields, checked: false }]) : updateGear(editedId, fields));
  closeGearForm();
  showToast(editedId === null ? translateText('Gear added') : translateText('Gear updated'));
}

export function closeGearForm(): void {
  const form = element('gearForm');
  if (form.hidden) return;
  form.hidden = true;
  state.editedId = null;
  if (state.opener instanceof HTMLElement) state.opener.focus({ preventScroll: true });
}
