/*
 * Runs the roster panel in a real page: members are put into the store, the panel is opened, and
 * its actions, fields and buttons are used. Results are read from the drawn rows and from the
 * store, which is polled where a save or a removal finishes later.
 */
import { beforeEach, expect, test } from 'vitest';
import { kvStore } from '../../core/storage/key-value-store';
import { answerDialog } from '../../testing/dialogs';
import { showPageFrame } from '../../testing/page-frame';
import { addPageActions, bindControls } from '../../ui/page-actions';
import * as team from './feature';
import { roster } from './roster';

const storeKey = 'quarlith_team';
// Registered once for the file, while the controls are bound before each test because the page
// frame is set up anew.
addPageActions(team);

const find = <Found extends HTMLElement = HTMLInputElement>(selector: string) =>
  document.querySelector(selector) as Found;
const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map((part) => part.textContent?.trim().replace(/\s+/g, ' '));
const stored = () => kvStore.getItem<{ id: number; name: string }[]>(storeKey);

/**
 * Opening isn't awaited, so this waits until the roster holds as many members as were stored.
 */
async function open(members: object[]): Promise<void> {
  await kvStore.setItem(storeKey, members);
  team.openTeamPanel();
  await expect.poll(roster.items).toHaveLength(members.length);
}

beforeEach(() => {
  showPageFrame();
  bindControls(document);
});

test('rows tell what matters in the field, and the filter looks at roles and specializations', async () => {
  await open([
    { id: 1, name: 'Anna', role: 'Medic', phone: '555-1234', bloodType: 'A+', specializations: 'Rope, ,K9' },
    { id: 2, name: 'José' },
    { id: 3, name: '<b>Cleo</b>', specializations: 'Wilderness medic' },
  ]);
  // The blank part of "Rope, ,K9" gives no badge, and José, with no role of his own, gets an empty
  // line.
  expect(texts('#teamList .ui-row-sub')).toEqual(['Medic · 555-1234 · Blood: A+ Rope K9', '', 'Wilderness medic']);
  team.filterTeam(' MEDIC');
  // Cleo matches by specialization, not by role. The tags in the name come back as text, which
  // shows that they were not taken as markup.
  expect(texts('#teamList .record-name')).toEqual(['Anna', '<b>Cleo</b>']);
  expect(find('#teamTotalMembers').textContent).toBe('3 members');
  team.filterTeam('jose');
  expect(texts('#teamList .record-name')).toEqual(['José']);
  team.filterTeam('sled');
  expect(find('#teamList').textContent).toContain('No members match the filter.');
});

test('an edit keeps what the form does not know', async () => {
  // `radio` has no field in the form, so it must survive the save from the stored member, while
  // the emptied blood group must be saved as empty.
  await open([{ id: 1, name: 'Anna', role: 'Chaplain', radio: 'VHF 3', bloodType: 'A+' }]);
  find('#teamList .record-name').click();
  expect([find('#tmRole').value, find('#tmBloodType').value]).toEqual(['Chaplain', 'A+']);
  find('#tmPhone').value = '555';
  find('#tmBloodType').value = '';
  find('#teamForm [type=submit]').click();
  await expect
    .poll(stored)
    .toMatchObject([{ id: 1, name: 'Anna', role: 'Chaplain', radio: 'VHF 3', phone: '555', bloodType: '' }]);

  // The add form shares its fields with the edit before, so Anna's values must not linger in it.
  team.openTeamAddForm();
  expect(find('#tmRole').value).toBe('Member');
  expect(find('#tmPhone').value).toBe('');
});

test('what was typed is there again after a tap beside the panel, and gone after Cancel', async () => {
  await open([]);
  team.openTeamAddForm();
  find('#tmName').value = 'Anna';
  // Setting `value` from a script fires no event, so the one that typing would cause is sent by
  // hand.
  find('#tmName').dispatchEvent(new Event('input', { bubbles: true }));
  team.closeTeamPanel();
  team.openTeamPanel();
  expect([find('#teamForm').hidden, find('#tmName').value]).toEqual([false, 'Anna']);
  team.closeTeamForm();
  team.openTeamAddForm();
  expect(find('#tmName').value).toBe('');
  // Nothing was typed since the form was opened again, so this time closing the panel closes the
  // form too.
  team.closeTeamPanel();
  expect(find('#teamForm').hidden).toBe(true);
});

test('importing an export again gives members of their own: deleting one leaves the other', async () => {
  await open([{ id: 7, name: 'Anna' }]);
  // The same member comes in twice with id 7. The added one needs another id, or removing by id
  // could not tell them apart.
  await roster.add(roster.items() ?? []);
  const ids = (await stored())?.map(({ id }) => id) ?? [];
  expect(ids).toHaveLength(2);
  // Not awaited yet: the removal waits for the dialog, which is answered on the next line.
  const removal = team.deleteTeamMember(ids[1]);
  await answerDialog('Remove', 'Remove this team member?');
  await removal;
  await expect.poll(stored).toMatchObject([{ id: 7, name: 'Anna' }]);
});
