/** The part of the edit dialog for clues. */
import { translateText } from '../../core/i18n/translation';
import { choose } from '../../ui/kept-choices';
import type { ClueDetails } from '../store/map-object';
import { isAssignmentKind } from '../store/object-kinds';
import { mapObjects } from '../store/object-store';
import { chooseEntry, fillChoices } from './choices';
import { control } from './form-elements';

/**
 * The options are filled in before one is chosen, because replacing them would discard the
 * selection. A stored assignment that is missing from the list still gets an entry through
 * chooseEntry, so the select never silently falls back to none.
 */
export function showClue(details: ClueDetails): void {
  const assignment = control<HTMLSelectElement>('clueAssignment');
  const assignments = mapObjects().filter(({ type }) => isAssignmentKind(type));
  fillChoices(assignment, translateText('— None —'), assignments);
  // Without an assignment the empty value of the first choice is selected, which readClue turns
  // back into null.
  chooseEntry(assignment, details.assignmentId);
  choose(control<HTMLSelectElement>('clueInstructions'), details.instructions);
  // A missing location becomes an empty field, not the text "undefined".
  control('clueLocation').value = String(details.location ?? '');
}

/** The clue with the fields of the form that are to be written. */
export const readClue = (details: ClueDetails, isWritten: (id: string) => boolean): ClueDetails => ({
  ...details,
  ...(isWritten('clueInstructions') && { instructions: control('clueInstructions').value }),
  ...(isWritten('clueLocation') && { location: control('clueLocation').value }),
  ...(isWritten('clueAssignment') && { assignmentId: control('clueAssignment').value || null }),
});
