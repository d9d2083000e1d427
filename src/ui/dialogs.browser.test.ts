import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { qAlert, qConfirm, qPrompt, showChooser, showFieldForm, showSelectDialog } from './dialogs';
import { isDialogOpen } from './sheets';

const find = <Found extends HTMLElement>(selector: string) => document.querySelector(selector) as Found;
const press = (act: string) => find(`.open [data-act="${act}"]`).click();
const focusArrives = (selector: string) => expect.poll(() => document.activeElement).toBe(find(selector));
const backdrop = () => find('#qDlgBackdrop');

afterEach(() => document.body.replaceChildren());

test('confirm and alert answer yes or no', async () => {
  const answers = [qConfirm('Delete <b>all</b>?', { title: 'Sure?', danger: true })];
  expect(find('.q-dlg-msg').textContent).toBe('Delete <b>all</b>?');
  expect(isDialogOpen()).toBe(true);
  press('ok');
  expect(isDialogOpen()).toBe(false);
  for (const dismiss of [() => press('cancel'), () => backdrop().click()]) {
    answers.push(qConfirm('Again?'));
    dismiss();
  }
  answers.push(qAlert('Done'));
  press('ok');
  answers.push(qAlert('Done'));
  await userEvent.keyboard('{Escape}');
  expect(await Promise.all(answers)).toEqual([true, false, false, true, false]);
});

test('Enter confirms, but on a focused Cancel button it cancels', async () => {
  const first = qConfirm('Clear everything?');
  await focusArrives('[data-act="ok"]');
  await userEvent.keyboard('{Enter}');
  expect(await first).toBe(true);

  const second = qConfirm('Clear everything?');
  await focusArrives('[data-act="ok"]');
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}{Enter}');
  expect(await second).toBe(false);
});

test('Enter on a link follows it, and the dialog stays', async () => {
  const link = 'https://keys.example/';
  const answer = qPrompt(`Get one at ${link}`, { link });
  await focusArrives('#qDlgInput');
  const anchor = document.querySelector<HTMLAnchorElement>('.q-dlg-link');
  const follow = vi.fn((event: Event) => event.preventDefault());
  anchor?.addEventListener('click', follow);
  anchor?.focus();
  await userEvent.keyboard('{Enter}');
  expect(follow).toHaveBeenCalledOnce();
  press('cancel');
  expect(await answer).toBeNull();
});

test('a prompt answers its text untrimmed, an empty text included, and null when cancelled', async () => {
  const named = qPrompt('Name', { defaultValue: 'Camp' });
  await focusArrives('#qDlgInput');
  await userEvent.keyboard(' Hut {Enter}');
  expect(await named).toBe(' Hut ');
  const empty = qPrompt('Name');
  press('ok');
  expect(await empty).toBe('');
  const cancelled = qPrompt('Name');
  press('cancel');
  expect(await cancelled).toBeNull();
});

test('a dialog that is replaced settles as cancelled', async () => {
  const replaced = [
    qPrompt('Name'),
    qConfirm('Sure?'),
    showFieldForm('Range', [{ key: 'radius', label: 'Radius' }]),
    showSelectDialog('Folder', [{ label: 'None', value: '' }]),
    qAlert('Done'),
  ];
  press('ok');
  expect(await Promise.all(replaced)).toEqual([null, false, null, undefined, true]);
});

test('a chooser stands above a pending question and leaves it as it is', async () => {
  const question = qConfirm('Sure?');
  const choice = showChooser({
    options: [
      { label: 'First', value: 1 },
      { label: 'Second', icon: 'marker', value: 2 },
    ],
  });
  expect(find('#qChooserBackdrop .q-dlg-msg').hidden).toBe(true);
  const second = find('.q-choice:last-child');
  second.click();
  second.click();
  expect(await choice).toBe(2);
  press('ok');
  expect(await question).toBe(true);

  const dismissed = showChooser({ title: 'Nothing here', options: [] });
  await userEvent.keyboard('{Escape}');
  expect(await dismissed).toBeNull();
});

test('a form answers numbers and trimmed texts', async () => {
  const answer = showFieldForm('Sector', [
    { key: 'radius', label: 'Radius', value: 12.5 },
    { key: 'bearing', label: 'Bearing' },
    { key: 'name', label: 'Name', type: 'text', value: ' North ' },
  ]);
  await focusArrives('#gf_radius');
  await userEvent.keyboard('{Enter}');
  expect(await answer).toEqual({ radius: 12.5, bearing: Number.NaN, name: 'North' });
});

test('a select dialog tells an empty choice from none', async () => {
  const options = [
    { label: '(None)', value: '' },
    { label: 'Day 2', value: 7 },
  ];
  const kept = showSelectDialog('Folder', options, 7);
  press('ok');
  expect(await kept).toBe('7');
  const emptied = showSelectDialog('Folder', options, '');
  press('ok');
  expect(await emptied).toBe('');
  const cancelled = showSelectDialog('Folder', options, '');
  press('cancel');
  expect(await cancelled).toBeUndefined();
});

test('the focus stays in the dialog and returns, and its keys do not reach the page', async () => {
  const opener = document.createElement('button');
  document.body.append(opener);
  opener.focus();
  const pageKeys = vi.fn();
  document.addEventListener('keydown', pageKeys);
  const answer = qConfirm('Sure?');
  await focusArrives('[data-act="ok"]');
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement).toBe(find('[data-act="cancel"]'));
  await userEvent.keyboard('m{Escape}');
  expect(await answer).toBe(false);
  expect(document.activeElement).toBe(opener);
  expect(pageKeys).not.toHaveBeenCalled();
  document.removeEventListener('keydown', pageKeys);
});

test('the second tap on a button that closes the dialog does not reach the page', async () => {
  const tapped = vi.fn();
  const page = document.createElement('button');
  page.style.cssText = 'position:fixed;inset:0;width:100%';
  page.addEventListener('click', tapped);
  document.body.append(page);
  const answer = showFieldForm('Buffer', [{ key: 'radius', label: 'Radius', value: 30 }]);
  await userEvent.dblClick(find('[data-act="ok"]'));
  expect(await answer).toEqual({ radius: 30 });
  expect(tapped).not.toHaveBeenCalled();
  await expect.poll(() => document.elementFromPoint(5, 5)).toBe(page);
});
