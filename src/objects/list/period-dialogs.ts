/** What the user is asked about search periods. */

import { translatePlural, translateText } from '../../core/i18n/translation';
import { qConfirm, qPrompt, showChooser } from '../../ui/dialogs';
import { showToast } from '../../ui/toasts';
import { closeAddMenu } from '../drawing/tools-sheet';
import { bulkStatusChoices } from '../store/assignments';
import { changeItems } from '../store/local-changes';
import type { MapObject } from '../store/map-object';
import { opPeriods } from '../store/object-store';
import {
  applyAssignmentFields,
  createSearchPeriod,
  removeSearchPeriod,
  searchPeriodAssignments,
  shuffleAssignmentColors,
} from '../store/search-periods';

export async function addOpPeriod(): Promise<void> {
  closeAddMenu();
  // The suggested name counts on from the periods there are: with two of them it is "Search 3". It
  // is a suggestion and not a key, so after a deletion it can repeat a name in use.
  const answer = await qPrompt(translateText('Search period name'), {
    title: translateText('New search period'),
    okLabel: translateText('Create'),
    defaultValue: `Search ${opPeriods().length + 1}`,
  });
  const name = answer?.trim();
  // A cancelled prompt and a blank name both end here, without a period.
  if (!name) return;
  createSearchPeriod(name);
  showToast(translateText('Search period "{name}" created', { name }), { type: 'success' });
}

export async function deleteOpPeriod(id: unknown): Promise<void> {
  const question = translateText(
    'Delete this search period? Assignments will remain, but will no longer be grouped by period.',
  );
  const options = { title: translateText('Delete search period'), okLabel: translateText('Delete'), danger: true };
  if (await qConfirm(question, options)) removeSearchPeriod(id);
}

/** The period's assignments; the user is told when there are none. */
export function requireAssignments(periodId: unknown): MapObject[] {
  // Looked up afresh on every call, so a caller that waits for the user in between has to ask
  // again.
  const items = searchPeriodAssignments(periodId);
  if (items.length === 0) {
    showToast(translateText('No assignments in this search period yet.'), { type: 'warn', duration: 3000 });
  }
  return items;
}

/** Changes every assignment of the period at once. */
export async function bulkOpPeriod(id: unknown): Promise<void> {
  if (requireAssignments(id).length === 0) return;
  const change = await chooseBulkChange(searchPeriodAssignments(id));
  // Nothing has been changed by now: the dialogs merely build a function, and cancelling any of
  // them gives null or undefined instead.
  if (!change) return;
  // Others may have changed the assignments while the dialogs were open.
  const items = searchPeriodAssignments(id);
  const changes = change(items);
  const n = items.length;
  // The number of changes decides which message is shown; the number in the message is that of the
  // period's assignments.
  const message =
    changes > 0
      ? translatePlural('Updated {n} assignment', 'Updated {n} assignments', n)
      : translateText('Nothing needed changing');
  showToast(message, { type: changes > 0 ? 'success' : 'warn', duration: 2500 });
}

/** Small letters are English: German nouns, for one, keep their capital. */
function inRunningText(label: string): string {
  // A text that comes back unchanged is taken for English, so "Draft" becomes "draft", while a
  // translated word keeps its letters as they are.
  const text = translateText(label);
  return text === label ? text.toLowerCase() : text;
}

/** Returns how many changes it made. */
type BulkChange = (items: MapObject[]) => number;

/**
 * The items given here serve the title, the counts and the suggested frequencies. The change
 * itself receives its items later, from bulkOpPeriod.
 */
function chooseBulkChange(items: MapObject[]): Promise<BulkChange | null | undefined> {
  // A missing or empty status counts as Draft: statuses of Draft, none and Assigned give 2 draft
  // and 1 assigned.
  const countOf = (status: string): number => items.filter(({ sar }) => (sar?.Status || 'Draft') === status).length;
  return showChooser<() => BulkChange | Promise<BulkChange | null>>({
    title: translatePlural('{list} assignment', '{list} assignments', items.length, { list: items.length }),
    subtitle: bulkStatusChoices.map((status) => `${countOf(status)} ${inRunningText(status)}`).join(' · '),
    options: [
      ...bulkStatusChoices.map((status) => ({
        label: translateText('Set status: {st}', { st: translateText(status) }),
        icon: 'check',
        // Two steps: the outer function runs once the option is chosen, the inner one when the
        // current assignments are known.
        value: () => (assignments: MapObject[]) => applyAssignmentFields(assignments, { status }),
      })),
      { label: translateText('Set radio frequencies…'), icon: 'send', value: () => askFrequencies(items[0]) },
      {
        label: translateText('Give each a different color'),
        icon: 'shuffle',
        // Every assignment takes part in the shuffle, so all of them are reported as changed.
        value: () => (assignments) => {
          shuffleAssignmentColors(assignments);
          return assignments.length;
        },
      },
      { label: translateText('Show all'), icon: 'visibility', value: () => setVisibility(true) },
      { label: translateText('Hide all'), icon: 'visibility', value: () => setVisibility(false) },
    ],
  }).then((choose) => choose?.());
}

const setVisibility =
  (visible: boolean): BulkChange =>
  (items) => {
    // Counted before the change, since afterwards there may be no difference left to count. As
    // soon as one item differs, the whole list is passed on.
    const different = items.filter((item) => item.visible !== visible).length;
    if (different > 0) changeItems(items, { visible });
    return different;
  };

/** Null when one of the questions is cancelled. */
async function askFrequencies({ sar }: MapObject): Promise<BulkChange | null> {
  // The suggestions in both questions come from the period's first assignment, though the answers
  // go to all of them.
  const primary = await qPrompt(translateText('Primary frequency for every assignment'), {
    title: translateText('Radio frequencies'),
    defaultValue: String(sar?.Freq1 ?? ''),
    okLabel: translateText('Next'),
  });
  if (primary === null) return null;
  const secondary = await qPrompt(translateText('Secondary frequency (leave blank for none)'), {
    title: translateText('Radio frequencies'),
    defaultValue: String(sar?.Freq2 ?? ''),
    okLabel: translateText('Apply'),
  });
  // Null alone means cancelled. An empty answer goes on as an empty text, which is how the second
  // frequency is left blank.
  if (secondary === null) return null;
  return (items) => applyAssignmentFields(items, { freq1: primary.trim(), freq2: secondary.trim() });
}
