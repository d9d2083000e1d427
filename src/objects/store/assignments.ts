/** The steps of a search assignment, from draft to completed, and what lists and printed sheets say of it. */
import { formatClock } from '../../core/format-clock';
import { markForTranslation, translateText } from '../../core/i18n/translation';
import type { AssignmentDetails, MapObject } from './map-object';

/** Who the user is for their team. */
export type TakIdentity = { callsign: string; team: string };

/** In the order in which an assignment goes through them. */
export const assignmentStatuses = [
  markForTranslation('Draft'),
  markForTranslation('Prepared'),
  markForTranslation('Assigned'),
  markForTranslation('Acknowledged'),
  markForTranslation('In Progress'),
  markForTranslation('Completed'),
] as const;
export type AssignmentStatus = (typeof assignmentStatuses)[number];

/** Acknowledging is left to the team itself. */
export const bulkStatusChoices = assignmentStatuses.filter((status) => status !== 'Acknowledged');

const acknowledgedStatuses = new Set<unknown>(['Acknowledged', 'In Progress', 'Completed']);

/** Local time, such as 14:05. Empty for what is no time. */
export function formatAckTime(time: unknown): string {
  const date = new Date((time as string | number | Date) || Number.NaN);
  if (Number.isNaN(date.getTime())) return '';
  return formatClock(date);
}

export function assignmentStatusLine({
  Status,
  AssignedTo,
  AcknowledgedBy,
  AcknowledgedAt,
}: AssignmentDetails): string {
  if (!Status || Status === 'Draft') return '';
  if (Status === 'Assigned' && AssignedTo) {
    return translateText('Assigned to {team}, not acknowledged yet', { team: AssignedTo });
  }
  if (Status === 'Acknowledged' && AcknowledgedBy) {
    const time = formatAckTime(AcknowledgedAt);
    return time
      ? translateText('Acknowledged by {team} at {time}', { team: AcknowledgedBy, time })
      : translateText('Acknowledged by {team}', { team: AcknowledgedBy });
  }
  const status = translateText(String(Status));
  return AssignedTo ? `${status} · ${AssignedTo}` : status;
}

const sameName = (value: unknown): string =>
  String(value ?? '')
    .trim()
    .toLowerCase();

/** The name that users have until they choose one: it names nobody. */
const isNamed = (callsign: string): boolean => sameName(callsign) !== '' && sameName(callsign) !== 'unknown';

export function isAssignee({ AssignedTo }: AssignmentDetails, { callsign, team }: TakIdentity): boolean {
  const assignee = sameName(AssignedTo);
  return assignee !== '' && ((isNamed(callsign) && assignee === sameName(callsign)) || assignee === sameName(team));
}

export type AssignmentAction = { status: AssignmentStatus; label: string };

const nextActions = new Map<unknown, AssignmentAction>([
  ['Assigned', { status: 'Acknowledged', label: markForTranslation('Acknowledge') }],
  ['Acknowledged', { status: 'In Progress', label: markForTranslation('Start') }],
  ['In Progress', { status: 'Completed', label: markForTranslation('Mark complete') }],
]);

/** The step that the assignee can take now, with its label in the user's language. */
export function getNextAssignmentAction(sar: AssignmentDetails, identity: TakIdentity): AssignmentAction | null {
  const action = isAssignee(sar, identity) ? nextActions.get(sar.Status) : undefined;
  return action ? { ...action, label: translateText(action.label) } : null;
}

export function setAssignmentStatus(
  sar: AssignmentDetails,
  status: AssignmentStatus,
  { callsign, team }: TakIdentity,
  time = new Date(),
): AssignmentDetails {
  if (status !== 'Acknowledged') return { ...sar, Status: status };
  const AcknowledgedBy = isNamed(callsign) ? callsign : team || '';
  return { ...sar, Status: status, AcknowledgedBy, AcknowledgedAt: time.toISOString() };
}

/** An assignment that went back to an earlier status is to be acknowledged anew. */
export function clearStaleAcknowledgement(sar: AssignmentDetails): AssignmentDetails {
  const { AcknowledgedBy, AcknowledgedAt, ...rest } = sar;
  return acknowledgedStatuses.has(sar.Status) ? { ...sar } : rest;
}

const joined = (parts: unknown[], separator: string): string => parts.filter(Boolean).join(separator);

/** The rows of a printed assignment sheet. */
export function assignmentSummaryRows(
  item: MapObject,
  periodName: string,
  clues: readonly MapObject[],
): [label: string, value: string][] {
  const sar = item.sar ?? {};
  const factors = [
    [translateText('Terrain'), sar.PodTerrain],
    [translateText('Vegetation'), sar.PodVeg],
    [translateText('Responsive subject'), sar.PodResp],
  ];
  const clueNames = clues.map(({ name }) => name || translateText('Clue')).join(', ');
  const rows: [string, unknown][] = [
    [translateText('Assignment'), item.name || translateText('Untitled')],
    [translateText('Search period'), periodName],
    [translateText('Resource'), sar.Resource],
    [translateText('Team size'), sar.TeamSize],
    [translateText('Priority'), sar.Priority],
    [translateText('Assigned to'), sar.AssignedTo],
    [translateText('Status'), sar.Status],
    [translateText('Radio frequencies'), joined([sar.Freq1, sar.Freq2], ' / ')],
    [translateText('Transport'), sar.Transport],
    [translateText('Detection estimate'), factors.map(([factor, value]) => `${factor} ${value || '—'}`).join(' · ')],
    [translateText('Previous efforts'), sar.PrevEfforts],
    [translateText('Instructions'), item.desc],
    [translateText('Clues in this assignment'), clueNames || translateText('None')],
    [translateText('Prepared by'), joined([sar.PreparedBy, sar.Time], ' · ')],
  ];
  return rows.map(([label, value]) => [label, String(value || '—')]);
}
