/** Hands search assignments to the printer. */

import { translateText } from '../../core/i18n/translation';
import { showChooser } from '../../ui/dialogs';
import { showToast } from '../../ui/toasts';
import { editingObject } from '../editor/edit-dialog';
import { printAssignments, printIcs204 } from '../store/item-hooks';
import type { MapObject } from '../store/map-object';
import { findObject, findPeriod } from '../store/object-store';
import { assignmentPrintContext } from '../store/print-support';
import { requireAssignments } from './period-dialogs';

const printAssignmentsPdf = (items: MapObject[], title: string): Promise<void> =>
  printAssignments(items, assignmentPrintContext(title));

export async function printOpPeriodChoice(id: unknown): Promise<void> {
  // The value of each option is the print function itself, so the answer can be called with the id
  // without another lookup.
  const print = await showChooser({
    title: translateText('Print this search period'),
    options: [
      {
        label: translateText('Assignment packet: one page each, with its map'),
        icon: 'print',
        value: printOpPeriodPacket,
      },
      {
        label: translateText('ICS 204 assignment list: one table for the period'),
        icon: 'print',
        value: printOpPeriodIcs204,
      },
    ],
  });
  // A chooser that gives no value back prints nothing.
  await print?.(id);
}

export async function printOpPeriodPacket(id: unknown): Promise<void> {
  const items = requireAssignments(id);
  // The title comes from the period's name: “Night” gives `period_Night`, and an id without a
  // period gives `period_`. Without assignments nothing goes to the printer.
  if (items.length > 0) await printAssignmentsPdf(items, `period_${findPeriod(id)?.name ?? ''}`);
}

export async function printOpPeriodIcs204(id: unknown): Promise<void> {
  const items = requireAssignments(id);
  const period = findPeriod(id)?.name ?? '';
  // This form takes the bare period name, without the prefix of the packet's title, and from the
  // print context only the lookup of clues.
  if (items.length > 0) await printIcs204(items, period, assignmentPrintContext(period).cluesFor);
}

/** The item in the edit dialog, as it was last saved. */
export async function printAssignmentSheet(): Promise<void> {
  const edited = editingObject();
  // An item without an id has not been stored yet, so there is nothing to look up below.
  if (!edited?.id) {
    showToast(translateText('Save the assignment first, then print it.'), { type: 'warn', duration: 3000 });
    return;
  }
  // The stored record comes first, so changes still open in the dialog stay off the sheet. The
  // dialog's own object only stands in when the store has no item with that id.
  const item = findObject(edited.id) ?? (edited as MapObject);
  await printAssignmentsPdf([item], `assignment_${item.name}`);
}
