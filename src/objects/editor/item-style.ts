/** The colour, pin and size of the item in the edit dialog, until it is saved. */
import { createListeners } from '../../core/listeners';
import { moduleState } from '../../core/module-state';
import { defaultObjectColor } from '../store/item-colors';

/** Without a pin of its own (`null`), an item isn't drawn as one, or keeps what it has. */
export type ItemStyle = { color: string; pinIcon: string | null; iconSize: number };

const state = moduleState(() => ({
  style: { color: defaultObjectColor, pinIcon: null, iconSize: 1 } as ItemStyle,
}));
const listeners = createListeners('item-style');

export const itemStyle = (): Readonly<ItemStyle> => state.style;

export function changeItemStyle(changes: Partial<ItemStyle>): void {
  state.style = { ...state.style, ...changes };
  listeners.tell();
}

export const onItemStyleChange = listeners.add;
