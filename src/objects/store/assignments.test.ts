import { expect, test } from 'vitest';
import { wrapLongitude } from '../../core/geo/utm';
import {
  assignmentStatusLine,
  assignmentSummaryRows,
  clearStaleAcknowledgement,
  getNextAssignmentAction,
  setAssignmentStatus,
} from './assignments';
import type { MapObject } from './map-object';
import { createMapObject } from './object-store';
import { assignmentPrintContext, choosePrintScale, objectBounds, wrapWords } from './print-support';

const me = { callsign: 'Ranger 1', team: 'Team 3 ' };
const noon = new Date(2027, 0, 1, 12, 5);

test.each([
  [{}, ''],
  [{ Status: 'Draft', AssignedTo: 'K9' }, ''],
  [{ Status: 'Prepared', AssignedTo: 'K9' }, 'Prepared · K9'],
  [{ Status: 'Assigned' }, 'Assigned'],
  [{ Status: 'Assigned', AssignedTo: 'K9' }, 'Assigned to K9, not acknowledged yet'],
  [{ Status: 'Acknowledged', AcknowledgedBy: 'K9', AcknowledgedAt: noon.toISOString() }, 'Acknowledged by K9 at 12:05'],
  [{ Status: 'Acknowledged', AcknowledgedBy: 'K9', AcknowledgedAt: 'soon' }, 'Acknowledged by K9'],
  [{ Status: 'Completed' }, 'Completed'],
])('%j reads as "%s"', (sar, line) => {
  expect(assignmentStatusLine(sar)).toBe(line);
});

test('the assignee takes it from acknowledged to completed', () => {
  let sar = { Status: 'Assigned', AssignedTo: 'team 3' } as NonNullable<MapObject['sar']>;
  const labels = [];
  for (let step = getNextAssignmentAction(sar, me); step; step = getNextAssignmentAction(sar, me)) {
    labels.push(step.label);
    sar = setAssignmentStatus(sar, step.status, me, noon);
  }
  expect(labels).toEqual(['Acknowledge', 'Start', 'Mark complete']);
  expect(sar).toMatchObject({ Status: 'Completed', AcknowledgedBy: 'Ranger 1', AcknowledgedAt: noon.toISOString() });
  expect(clearStaleAcknowledgement(sar)).toEqual(sar);
  expect(clearStaleAcknowledgement({ ...sar, Status: 'Assigned' })).toEqual({
    Status: 'Assigned',
    AssignedTo: 'team 3',
  });
});

test('a user without a name is no assignee by it, and acknowledges for the team', () => {
  const unnamed = { callsign: 'Unknown', team: 'Cyan' };
  expect(getNextAssignmentAction({ Status: 'Assigned', AssignedTo: 'unknown' }, unnamed)).toBeNull();
  expect(getNextAssignmentAction({ Status: 'Assigned' }, { callsign: '', team: '' })).toBeNull();
  expect(setAssignmentStatus({}, 'Acknowledged', unnamed).AcknowledgedBy).toBe('Cyan');
});

test('a printed sheet names the clues of the assignment and shows what is missing', () => {
  const area = createMapObject({ type: 'assignment-area', name: 'North', sar: { PodVeg: 'High' }, latlngs: [] });
  createMapObject({ type: 'clue', name: 'Glove', clue: { assignmentId: String(area.id) }, latlng: { lat: 1, lng: 2 } });
  const context = assignmentPrintContext('sheet');
  const rows = new Map(assignmentSummaryRows(area, context.periodName(area), context.cluesFor(area)));
  expect(rows.size).toBe(14);
  expect(rows.get('Clues in this assignment')).toBe('Glove');
  expect(rows.get('Search period')).toBe('—');
  expect(rows.get('Detection estimate')).toBe('Terrain — · Vegetation High · Responsive subject —');
});

test.each([
  [0.00898, 10_000, 0],
  [0.4, 300_000, 0],
  [0.4, 300_000, 179.8],
])('a square of %f degrees is printed at 1:%i, also at longitude %f', (size, scale, lng) => {
  const corners = [
    { lat: 0, lng },
    { lat: Number.NaN, lng: 50 },
    { lat: size, lng: wrapLongitude(lng + size) },
  ];
  const bounds = objectBounds({ latlngs: corners } as Partial<MapObject> as MapObject);
  expect(bounds && choosePrintScale(bounds, 8, 10)).toBe(scale);
});

test('words wrap at the length, and a longer one stands alone', () => {
  expect(wrapWords(' aa bb  incomprehensible c', 5)).toEqual(['aa bb', 'incomprehensible', 'c']);
  expect(wrapWords('', 5)).toEqual(['']);
});
