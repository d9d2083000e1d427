/** What the user has changed in the edit dialog since it opened: nothing else is written to an item that exists. */
import { moduleState } from '../../core/module-state';
import { control, element } from './form-elements';
import { changeItemStyle, type ItemStyle, itemStyle } from './item-style';

/** The values of controls by their ids. */
export type FormChanges = { values: Record<string, string>; style: Partial<ItemStyle> };

const state = moduleState(() => ({ values: {} as Record<string, string>, style: itemStyle() }));

const readControls = (): [id: string, value: string][] =>
  [...element('editDialog').querySelectorAll<HTMLInputElement>('input, select, textarea')].map(({ id, value }) => [
    id,
    value,
  ]);

const changesOf = <Fields extends object>(fields: Fields, before: Fields): Partial<Fields> =>
  Object.fromEntries(
    Object.entries(fields).filter(([name, value]) => value !== before[name as keyof Fields]),
  ) as Partial<Fields>;

/** The form has just been filled. */
export function startFormChanges(): void {
  state.values = Object.fromEntries(readControls());
  state.style = itemStyle();
}

export const isFieldChanged = (id: string): boolean => control(id).value !== state.values[id];

export const formChanges = (): FormChanges => ({
  values: changesOf(Object.fromEntries(readControls()), state.values) as Record<string, string>,
  style: changesOf(itemStyle(), state.style),
});

export const isFormChanged = (): boolean =>
  Object.values(formChanges()).some((changes) => Object.keys(changes).length > 0);

export function repeatFormChanges({ values, style }: FormChanges): void {
  for (const [id, value] of Object.entries(values)) control(id).value = value;
  changeItemStyle(style);
}
