/** The sheet with all tools. */
import { closePanel, togglePanel } from '../../ui/sheets';
import './tools-sheet.css';

export const toggleAddMenu = (): void => togglePanel('addObjMenu');
export const closeAddMenu = (): void => closePanel('addObjMenu');

/** The sheet leaves with the choice, though the tool may still have to load: the next tap is on the map. */
export function leaveSheetWithChoice(): void {
  document.getElementById('addObjMenu')?.addEventListener('click', ({ target }) => {
    if (target instanceof Element && target.closest('.tools-btn')) closeAddMenu();
  });
}
