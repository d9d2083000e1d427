/** Search periods group the assignments of a search. Like folders, they stay on this device. */

import { clearStaleAcknowledgement } from './assignments';
import { changeItems, commitChange, writeItems } from './local-changes';
import { isSameId, type MapObject, type SearchPeriod } from './map-object';
import { isAssignmentKind, kindOf } from './object-kinds';
import { findPeriod, makeId, mapObjects, opPeriods, replacePeriods } from './object-store';

/** Dealt in turn to new periods. */
export const searchPeriodPalette = [
  '#f97316',
  '#ef4444',
  '#22c55e',
  '#f59e0b',
  '#a855f7',
  '#06b6d4',
  '#ec4899',
  '#64748b',
];

/** Colours that are told apart at a glance, for neighbouring assignments. */
export const assignmentColorPalette = [
  '#e6194b',
  '#3cb44b',
  '#4363d8',
  '#f58231',
  '#911eb4',
  '#42d4f4',
  '#f032e6',
  '#bfef45',
  '#fabed4',
  '#469990',
  '#9a6324',
  '#800000',
  '#aaffc3',
  '#808000',
  '#000075',
];

/** The period that the item names, when this device has it. */
export const periodOf = ({ sar }: MapObject): SearchPeriod | undefined =>
  sar?.OpPeriod ? findPeriod(sar.OpPeriod) : undefined;

/** Everything in the period, also what is no assignment. */
export const periodItems = (periodId: unknown): MapObject[] =>
  mapObjects().filter(({ sar }) => isSameId(sar?.OpPeriod, periodId));

export const searchPeriodAssignments = (periodId: unknown): MapObject[] =>
  periodItems(periodId).filter(({ type }) => isAssignmentKind(type));

/** The colour of the item in lists: assignments have that of their period. */
export const objectDisplayColor = (item: MapObject): string =>
  periodOf(item)?.color ?? (item.color || kindOf(item.type).color);

export function createSearchPeriod(name: string): SearchPeriod {
  const color = searchPeriodPalette[opPeriods().length % searchPeriodPalette.length];
  const period = { id: makeId(), name: name.trim(), color, thickness: 3, opacity: 0.7, visible: true };
  replacePeriods([...opPeriods(), period]);
  void commitChange();
  return period;
}

/** From a file, with the ids by which its assignments name them. Those that are here already stay as they are. */
export function addSearchPeriods(periods: readonly SearchPeriod[]): void {
  const added = periods.filter(({ id }) => !findPeriod(id));
  if (added.length === 0) return;
  replacePeriods([...opPeriods(), ...added]);
  void commitChange();
}

/** The period's assignments stay on the map, in no period. */
export function removeSearchPeriod(periodId: unknown): void {
  const changed = writeItems(periodItems(periodId), ({ sar }) => ({ sar: { ...sar, OpPeriod: '' } }));
  replacePeriods(opPeriods().filter(({ id }) => !isSameId(id, periodId)));
  void commitChange({ changed, isOwn: true });
}

/** Shows or hides the period with everything in it. */
export function toggleSearchPeriodVisibility(periodId: unknown): void {
  const period = findPeriod(periodId);
  if (!period) return;
  period.visible = !period.visible;
  void commitChange({ changed: writeItems(periodItems(periodId), { visible: period.visible }), isOwn: true });
}

type AssignmentChanges = { status?: string; freq1?: string | null; freq2?: string | null };

/** Returns how many fields have changed. When any has, all items are published, so that others have the same. */
export function applyAssignmentFields(
  items: readonly MapObject[],
  { status, freq1, freq2 }: AssignmentChanges,
): number {
  const wanted = [
    ['Status', status || null],
    ['Freq1', freq1],
    ['Freq2', freq2],
  ] as const;
  const changesOf = ({ sar }: MapObject) => wanted.filter(([field, value]) => value != null && value !== sar?.[field]);
  const count = items.flatMap(changesOf).length;
  if (count === 0) return 0;
  changeItems(items, (item) => {
    const changes = changesOf(item);
    const sar = { ...item.sar, ...Object.fromEntries(changes) };
    return { sar: changes.some(([field]) => field === 'Status') ? clearStaleAcknowledgement(sar) : sar };
  });
  return count;
}

/** Gives each assignment another colour, as far as the palette goes. */
export function shuffleAssignmentColors(items: readonly MapObject[], random = Math.random): void {
  const colors = [...assignmentColorPalette];
  for (let last = colors.length - 1; last > 0; last--) {
    const other = Math.floor(random() * (last + 1));
    [colors[last], colors[other]] = [colors[other], colors[last]];
  }
  let next = 0;
  changeItems(items, () => ({ color: colors[next++ % colors.length] }));
}
