/*
 * Runs the desktop workspace in a real browser with the app's styles, since layout, focus and
 * visibility can't be judged without them. Before each test the page frame is shown and the shell
 * started at 1024 by 768; the tests then change the viewport, classes, focus or plugin tools and
 * read the DOM. Many reactions come from media query events and mutation observers, which run
 * after the change, so those results are polled.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../app/design/tokens.css';
import '../../app/design/controls.css';
import '../../app/frame.css';
import { setHost } from '../../core/host';
import { showPageFrame } from '../../testing/page-frame';
import { addPageActions } from '../../ui/page-actions';
import { closePanel, isPanelOpen, openPanel } from '../../ui/sheets';
import { initDesktopShell } from './layout';
import { setPluginToolbarTools } from './toolbar';

const element = (id: string) => document.getElementById(id) as HTMLElement;
const isDesktop = () => document.documentElement.dataset.shell === 'desktop';

// Side panels are closed by running the page action named in their data-close, so the closing
// actions have to be registered for the test of the single panel to work.
addPageActions({
  toggleDrawer: () => openPanel('drawer'),
  openLayersPanel: () => openPanel('layersPanel'),
  openPluginsPanel: () => openPanel('pluginsPanel'),
  closeDrawer: () => closePanel('drawer'),
  closeLayersPanel: () => closePanel('layersPanel'),
  closeObjPanel: () => closePanel('objPanel'),
  closeTeamSyncPanel: () => closePanel('teamSyncPanel'),
  closeTeamChatPanel: () => closePanel('teamChatPanel'),
});

beforeEach(async () => {
  // Set before the shell starts, because initDesktopShell judges the layout at once. 1024 is the
  // smallest width that the query accepts.
  await page.viewport(1024, 768);
  showPageFrame();
  initDesktopShell();
});

test('the workspace needs 1024 pixels, and no Android shell', async () => {
  expect(isDesktop()).toBe(true);
  await page.viewport(1023, 768);
  await expect.poll(isDesktop).toBe(false);
  // At 1600 pixels the width is enough again, so the host alone keeps the workspace away.
  setHost({ kind: 'android' });
  await page.viewport(1600, 900);
  expect(isDesktop()).toBe(false);
});

test('one panel stays: the newcomer, or the last of several opened at once', async () => {
  // All three classes change before the observer runs, so it sees three open panels and no
  // newcomer. The order of the rail then decides, not that of opening: the drawer was opened last,
  // yet objPanel stays.
  for (const id of ['layersPanel', 'objPanel', 'drawer']) element(id).classList.add('open');
  await expect.poll(() => ['drawer', 'layersPanel', 'objPanel'].filter(isPanelOpen)).toEqual(['objPanel']);
  // Now one docked panel and one other are open, so the other counts as the newcomer and wins in
  // spite of its earlier place in the rail.
  element('drawer').classList.add('open');
  await expect.poll(() => ['drawer', 'layersPanel', 'objPanel'].filter(isPanelOpen)).toEqual(['drawer']);
});

test('a search keeps its text, selection and focus when the layout changes', async () => {
  const field = element('searchInput') as HTMLInputElement;
  await userEvent.fill(field, 'Brig');
  field.setSelectionRange(1, 3);
  element('searchOverlay').classList.add('open'); // where the phone shows the field
  await page.viewport(800, 768);
  await expect.poll(() => field.parentElement?.className).toBe('search-row');
  await page.viewport(1200, 768);
  await expect.poll(() => field.parentElement?.id).toBe('dskSearchProxy');
  // Moving the field in the DOM drops its focus and selection, and keepFocus restores both on each
  // change. The range 1 to 3 covers "ri".
  expect([field.value, field.selectionStart, field.selectionEnd]).toEqual(['Brig', 1, 3]);
  expect(document.activeElement).toBe(field);
});

test('results are shown while the user searches, and Escape closes nothing else', async () => {
  const results = element('searchResults');
  const drop = element('dskSearchDrop');
  // Imitates an answer of the search. The observer on the results notices the new child and has
  // showResults decide about the drop.
  const answer = () => {
    results.hidden = false;
    results.replaceChildren(document.createElement('button'));
  };
  element('searchInput').focus();
  answer();
  await expect.poll(() => drop.checkVisibility()).toBe(true);
  const pageKeys = vi.fn();
  // This listener sits on the document in the bubbling phase. The search handles Escape there
  // while capturing and stops it, so no call may arrive here.
  document.addEventListener('keydown', pageKeys);
  await userEvent.keyboard('{Escape}');
  document.removeEventListener('keydown', pageKeys);
  expect([drop.checkVisibility(), pageKeys.mock.calls]).toEqual([false, []]);
  answer(); // a slow one
  // Gives the observer time to react. A poll would pass at once, since the drop is already hidden,
  // and prove nothing.
  await new Promise((resolve) => setTimeout(resolve));
  expect(drop.checkVisibility()).toBe(false);
});

test('tools of plugins stand before the plugins’ button; a failing one leaves the rest', () => {
  const run = vi.fn(() => {
    throw new Error('broken');
  });
  const icon = () => {
    throw new Error('no icon');
  };
  setPluginToolbarTools([
    { label: 'Drone', enabled: true, icon, run },
    { label: 'Radar', enabled: false, run },
  ]);
  const buttons = [...element('dskToolbar').querySelectorAll('button')];
  // The icon that throws must not cost Drone its button. No drawing tools are registered here, so
  // their groups are empty and left out.
  expect(buttons.map((button) => button.textContent?.trim())).toEqual(['Drone', 'Radar', 'Plugins']);
  for (const button of buttons.slice(0, 2)) button.click();
  // Both buttons are clicked, but Radar is disabled and a disabled button gets no click. The error
  // from Drone is caught on the way.
  expect(run).toHaveBeenCalledOnce();
});
