import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { type Browser, expect, type Page, test } from '@playwright/test';
import { localhostOnly, testBrowserPath } from '../../scripts/chromium.mjs';
import { startSignalling } from './signalling';
import { addMarker, openApp } from './steps';

test.use({ actionTimeout: 60_000 });

const place = { latitude: 39.8, longitude: -98.5 };

/**
 * Gives each device separate storage, permission and position, as two real ones would have. The
 * caller gets only the page and closes the device through page.context().
 */
async function openDevice(browser: Browser, size: { width: number; height: number }): Promise<Page> {
  const context = await browser.newContext({ viewport: size, geolocation: place, permissions: ['geolocation'] });
  // Phones have a new position every few seconds. Who has none is soon shown as of earlier.
  const timer = setInterval(() => void context.setGeolocation(place).catch(() => {}), 5000);
  // The timer ends with its context. Left running, it would go on calling a closed context and
  // keep the process alive.
  context.on('close', () => clearInterval(timer));
  return context.newPage();
}
const phone = { width: 390, height: 844 };
const desktop = { width: 1440, height: 900 };

const panelOf = (page: Page) => page.getByRole('dialog', { name: 'Team Sync' });

async function openPanel(page: Page, name: string): Promise<void> {
  await openApp(page);
  await page.evaluate('openTeamSyncPanel()');
  await panelOf(page).getByLabel('Name', { exact: true }).fill(name);
}

/** The first time, the app explains why it asks for the position. */
async function join(page: Page, code = ''): Promise<string> {
  const panel = panelOf(page);
  // Without a code a new session is started, with one that session is joined. Both ways end at the
  // code shown as active, which is returned for the next device to type.
  await panel.getByLabel('Session Code').fill(code);
  await panel.getByRole('button', { name: 'Start or join session' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  return (await page.locator('#syncActiveCode').textContent()) ?? '';
}

async function chooseRelay(page: Page, address: string): Promise<void> {
  await panelOf(page).getByRole('button', { name: 'More connection options' }).click();
  await panelOf(page).getByRole('button', { name: 'Local network' }).click();
  await panelOf(page).getByRole('textbox', { name: 'Bridge address' }).fill(address);
}

/**
 * Listening on port 0 makes the system pick a free port. The server is closed again so that the
 * relay can bind that number, and the test keeps it to restart the relay at the address the pages
 * already have.
 */
async function findFreePort(): Promise<number> {
  const server = createServer().listen(0);
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  server.close();
  return port;
}

/**
 * Resolves at the relay's first output, taken as the sign that it is ready. A relay that prints
 * nothing would hold the test here until its time is up.
 */
async function startRelay(port: number): Promise<ChildProcess> {
  const relay = spawn(process.execPath, ['tools/relay.mjs', String(port)]);
  await once(relay.stdout, 'data');
  return relay;
}

/**
 * Asks the map's source and not a panel, so a name is here only when its marker has got as far as
 * the map. The same feature can be returned more than once, so look for a name in the list and
 * don't count.
 */
const markerNames = (page: Page) =>
  page.evaluate("_quarlMap.querySourceFeatures('markers3d').map(({ properties }) => properties.name)") as Promise<
    string[]
  >;

const openItems = async (page: Page) => {
  await page.evaluate('openObjPanel()');
  return page.locator('#objPanel');
};

/**
 * A saved map with one area, whose first corner is the position of both devices. AssignedTo has to
 * equal the name Bob joins with, as it is on his phone that the assignment is acknowledged.
 */
const assignment = {
  name: 'Search',
  savedAt: 1,
  data: {
    objects: [
      {
        ...{ id: 'alpha', type: 'assignment-area', name: 'Alpha', createdAt: 1, updatedAt: 1 },
        latlngs: [
          { lat: 39.8, lng: -98.5 },
          { lat: 39.81, lng: -98.5 },
          { lat: 39.81, lng: -98.51 },
        ],
        sar: { Status: 'Assigned', AssignedTo: 'Bob' },
      },
    ],
    folders: [],
    opperiods: [],
  },
};

test('over a relay, a team takes an assignment, works through a gap and comes back after a reload', async ({
  browser,
}) => {
  // A single action may wait 60 seconds, so the limit for the whole journey has to be far higher.
  test.setTimeout(400_000);
  const port = await findFreePort();
  // Reassigned after the gap, so that the finally block kills the relay that runs at that time.
  let relay = await startRelay(port);
  const ada = await openDevice(browser, desktop);
  const bob = await openDevice(browser, phone);
  try {
    await openPanel(ada, 'Ada');
    await chooseRelay(ada, `localhost:${port}`);
    const code = await join(ada);
    await expect(panelOf(ada).getByText('GPS unavailable')).toBeHidden(); // as soon as there is a position
    await expect(panelOf(ada)).toContainText('choose "Local network" and enter the relay');
    const buffer = Buffer.from(JSON.stringify(assignment));
    await ada.locator('#importFile').setInputFiles({ name: 'search.quarl', mimeType: 'application/json', buffer });
    await ada.evaluate('openSavedMapsPanel()');
    await ada.getByRole('button', { name: 'Load: Search' }).click();
    await expect(ada.locator('.q-dlg')).toContainText('This also changes the map of your team.');
    await ada.locator('.q-dlg').getByRole('button', { name: 'Load' }).click();

    // Bob comes later, has all of it, and acknowledges while Ada is changing the name.
    await openPanel(bob, 'Bob');
    await chooseRelay(bob, `localhost:${port}`);
    await join(bob, code);
    // The s flag lets the dot cross line breaks, as the name and the status can stand on different
    // lines.
    await expect(panelOf(bob)).toContainText(/Ada.*on map/s);
    // Ada's dialog stays open from here until Save, while Bob acknowledges the same area. Her save
    // must change the name without putting back the status from before, so afterwards his
    // "Acknowledged by Bob" and her "Alpha North" must both be there.
    await (await openItems(ada)).getByTitle('More options').click();
    await ada.getByRole('menuitem', { name: 'Edit' }).click();
    await ada.locator('#edName').fill('Alpha North');
    await (await openItems(bob)).getByTitle('More options').click();
    await bob.getByRole('menuitem', { name: 'Acknowledge' }).click();
    await bob.evaluate('closeObjPanel()');
    await addMarker(bob, 'Camp'); // when it is there, so is what Bob did before
    await expect.poll(() => markerNames(ada)).toContain('Camp');
    await ada.locator('#editDialog').getByRole('button', { name: 'Save' }).click();
    await expect(await openItems(ada)).toContainText('Acknowledged by Bob');
    await expect(await openItems(bob)).toContainText('Alpha North');
    await bob.evaluate('closeObjPanel()');

    // Now both change things while cut off: Bob adds a marker, Ada deletes the area. Once the
    // relay is back, each change must reach the other side, and Bob's copy must not bring the
    // deleted area back.
    relay.kill();
    await ada.evaluate('openTeamSyncPanel()');
    await expect(panelOf(ada)).toContainText('LAN Hub · reconnecting…');
    await addMarker(bob, 'Footprint');
    // The map holds several items by now, each with its own options button. The text narrows the
    // match to one row, since a click needs a single target.
    const row = (await openItems(ada)).locator(':has(> .obj-go)', { hasText: 'Alpha North' });
    await row.getByTitle('More options').click();
    await ada.getByRole('menuitem', { name: 'Delete' }).click();
    relay = await startRelay(port);
    await expect(await openItems(ada)).toContainText('Footprint');
    await expect(await openItems(bob)).not.toContainText('Alpha North');

    // No name, address or code is entered after the reload, so the page has to resume the session
    // from what it kept.
    await bob.reload();
    await bob.evaluate('openTeamSyncPanel()');
    await expect(panelOf(bob)).toContainText('Ada');
    await expect(panelOf(bob)).toContainText('LAN Hub · 1 peer');
    await panelOf(bob).getByRole('button', { name: 'Leave Session' }).click();
    await expect(panelOf(bob)).toContainText('Not connected');
  } finally {
    relay.kill();
    await ada.context().close();
    await bob.context().close();
  }
});

test('over the internet, two phones meet by a code alone', async ({ playwright }) => {
  // The phones find each other by the addresses of this computer, which Chromium else hides behind names.
  const args = [localhostOnly, '--disable-features=WebRtcHideLocalIpsWithMdns'];
  const browser = await playwright.chromium.launch({ executablePath: testBrowserPath(), args });
  const signalling = startSignalling();
  const ada = await openDevice(browser, phone);
  const bob = await openDevice(browser, phone);
  // Both contexts get the signalling before either page opens the app.
  for (const page of [ada, bob]) await signalling.serve(page.context());
  await openPanel(ada, 'Ada');
  const code = await join(ada);
  await openPanel(bob, 'Bob');
  // The code is typed in lower case and must still lead to Ada's session.
  await join(bob, code.toLowerCase());
  await expect(panelOf(ada)).toContainText(/P2P Internet · 1 peer.*Bob.*on map/s);
  await expect(panelOf(bob)).toContainText(/P2P Internet · 1 peer.*Ada.*on map/s);
  await panelOf(ada).getByRole('button', { name: 'Leave Session' }).click();
  // Bob stays in the session when Ada leaves; only his count of peers falls from 1 to 0.
  await expect(panelOf(bob)).toContainText('P2P Internet · 0 peers');
  await browser.close();
});
