/*
 * Checks which actions the menu offers and what some of them do to the store, without opening the
 * menu on a page. `menuEntries` is asked for the list, and `runObjectAction` is called with an id,
 * as a click would do. What is offered also depends on the connected hooks, so the tests connect
 * these themselves, after checking the menu without them where that matters.
 */
import { expect, test } from 'vitest';
import { addPageActions } from '../../ui/page-actions';
import { getOwnTakIdentity } from '../store/item-hooks';
import type { NewMapObject } from '../store/map-object';
import { addRecord, mapObjects, objectFolders } from '../store/object-store';
import { menuEntries, runObjectAction } from './object-menu';

const latlng = { lat: 46.5, lng: 8 };
const latlngs = [latlng, { lat: 46.6, lng: 8 }];
/**
 * The action names in menu order, joined into one string, so that a comparison covers both the
 * choice and the order.
 */
const actions = (record: NewMapObject): string =>
  menuEntries(addRecord(record))
    .map(({ action }) => action)
    .join(' ');

test('the menu offers what the item and the app can do', () => {
  // The marker has “transform” and the line has not, because only the marker has a single
  // position.
  expect(actions({ type: 'marker', latlng })).toBe('goto transform edit duplicate folder delete');
  expect(actions({ type: 'line', latlngs })).toBe('goto edit duplicate folder delete');

  // Once connected, the hooks exist and their entries appear. What they return plays no part here.
  for (const name of ['showPointInfo', 'openDirectionsTo', 'navigateToPoint', 'objectToGeoJsonFeature']) {
    addPageActions({ [name]: () => null });
  }
  expect(actions({ type: 'marker', latlng })).toBe(
    'goto pointinfo directions navigate transform edit duplicate export folder delete',
  );
  // Of the four new hooks, the line gains only the export: the other three need a position.
  expect(actions({ type: 'line', latlngs })).toBe('goto edit duplicate export folder delete');
});

test('the assignee takes the next step first, and its others are not offered it', () => {
  // The team differs from `AssignedTo` in its capital letter and the space at its end, and must
  // match all the same.
  getOwnTakIdentity.connect(() => ({ callsign: 'Ada', team: 'Team 3 ' }));
  const item = addRecord({ type: 'assignment-line', latlngs, sar: { Status: 'Assigned', AssignedTo: 'team 3' } });
  expect(menuEntries(item)[0]).toMatchObject({ action: 'teamstep', label: 'Acknowledge' });
  runObjectAction(item.id, 'teamstep');
  expect(item.sar).toMatchObject({ Status: 'Acknowledged', AcknowledgedBy: 'Ada' });
  // The next step follows from the new status: after “Acknowledge” comes “Start”.
  expect(menuEntries(item)[0]).toMatchObject({ label: 'Start' });

  // For another team's assignment the step is filtered out, which makes “goto” the first entry.
  Object.assign(item, { sar: { Status: 'Assigned', AssignedTo: 'Team 4' } });
  expect(menuEntries(item)[0].action).toBe('goto');
});

test('a second copy is made only once the first has been changed, and stays in no folder like its original', () => {
  const item = addRecord({ type: 'assignment-area', name: 'A', latlngs, sar: { AssignedTo: '1' }, folderId: null });
  // The second round would add the same copy again, so there are two items, not three.
  for (let count = 0; count < 2; count++) runObjectAction(item.id, 'duplicate');
  expect(mapObjects()).toHaveLength(2);
  // Now the first copy differs from what a new one would be, and duplicating works again.
  Object.assign(mapObjects()[1], { sar: { AssignedTo: '2' } });
  runObjectAction(item.id, 'duplicate');
  expect(mapObjects().map(({ sar }) => sar?.AssignedTo)).toEqual(['1', '2', '1']);
  expect([mapObjects()[2].folderId, objectFolders()]).toEqual([null, []]);
});

test('a copy is an item of its own, also for TAK', () => {
  const customRadii = [500];
  const item = addRecord({ type: 'range', name: 'Rings', latlng, customRadii, takUid: 'uid-1', takType: 'a-f-G' });
  runObjectAction(item.id, 'duplicate');
  const copy = mapObjects()[1];
  expect(copy).toMatchObject({ type: 'range', name: 'Rings (copy)', latlng, customRadii });
  expect(copy.id).not.toBe(item.id);
  expect(copy.takUid ?? copy.takType).toBeUndefined();
  // The radii are equal but not the same array, so editing one item's rings leaves the other's
  // alone.
  expect(copy.customRadii).not.toBe(item.customRadii);
});
