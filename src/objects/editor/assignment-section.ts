/** The part of the edit dialog for search assignments. */
import { translateText } from '../../core/i18n/translation';
import { choose } from '../../ui/kept-choices';
import { assignmentStatusLine, clearStaleAcknowledgement } from '../store/assignments';
import { printAssignments } from '../store/item-hooks';
import type { AssignmentDetails } from '../store/map-object';
import { opPeriods } from '../store/object-store';
import { chooseEntry, fillChoices } from './choices';
import { control, element } from './form-elements';

const editedKeys = [
  'Resource',
  'Priority',
  'TeamSize',
  'Status',
  'AssignedTo',
  'PodTerrain',
  'PodVeg',
  'PodResp',
  'Freq1',
  'Freq2',
  'Transport',
  'Time',
  'PrevEfforts',
  'PreparedBy',
] as const;

/** The form has just been reset: what the assignment doesn't say stays as the page has it. */
export function showAssignment(details: AssignmentDetails): void {
  element('sarPrintBtn').hidden = !printAssignments.exists();
  const period = control<HTMLSelectElement>('sarOpPeriod');
  fillChoices(period, translateText('— None —'), opPeriods());
  chooseEntry(period, details.OpPeriod);
  // A size from elsewhere, such as "4-6", has no place in a field for numbers.
  control('sarTeamSize').type = /^\d*$/.test(String(details.TeamSize ?? '')) ? 'number' : 'text';
  for (const key of editedKeys) {
    const field = control(`sar${key}`);
    if (field instanceof HTMLSelectElement) choose(field, details[key]);
    else field.value = String(details[key] ?? '');
  }
  const statusLine = assignmentStatusLine(details);
  element('sarAckLine').textContent = statusLine;
  element('sarAckLine').hidden = statusLine === '';
}

/** The assignment with the fields of the form that are to be written. */
export function readAssignment(details: AssignmentDetails, isWritten: (id: string) => boolean): AssignmentDetails {
  const edited = { ...details };
  for (const key of [...editedKeys, 'OpPeriod'] as const) {
    if (isWritten(`sar${key}`)) edited[key] = control(`sar${key}`).value;
  }
  return clearStaleAcknowledgement(edited);
}
