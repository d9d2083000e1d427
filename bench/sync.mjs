// What it costs to keep a full map the same on all devices: the same panning with an account, and without one.
import { once } from 'node:events';
import { createServer } from 'node:http';
import { runnerImport } from 'vite';
import { median, printRatio, rounds } from './figures.mjs';
import { moveAround, openTwoPages } from './map.mjs';

const email = 'ann@example.org';

/** The account service of the tests, for a page of another address. */
async function serveAccount() {
  // The service is written in TypeScript, so Vite transforms it before Node runs it.
  const { module } = await runnerImport('./src/testing/account-service.ts', { logLevel: 'warn' });
  const service = module.createAccountService();
  const server = createServer(async (request, response) => {
    const { method, headers, url } = request;
    const cors = { 'access-control-allow-origin': '*', 'access-control-allow-headers': 'authorization, content-type' };
    // The page has another origin and sends an authorization header, so the browser asks for
    // permission first. That question is answered here and doesn't reach the service.
    if (method === 'OPTIONS') return response.writeHead(204, cors).end();
    // `Request` throws if a GET has a body, so only a POST gets one.
    const body = method === 'POST' ? Buffer.concat(await request.toArray()) : undefined;
    const answer = await service.answer(new Request(`http://localhost${url}`, { method, headers, body }));
    response.writeHead(answer.status, { ...cors, 'content-type': 'application/json' }).end(await answer.text());
  }).listen(0, 'localhost');
  // Port 0 lets the system pick a free port, which `address()` knows only once the server listens.
  await once(server, 'listening');
  return { service, address: `http://localhost:${server.address().port}`, close: () => server.close() };
}

export async function measureSync(browser, address) {
  const { service, ...account } = await serveAccount();
  const [app, bare] = await openTwoPages(browser, address);
  await Promise.all([app, bare].map(({ page }) => page.evaluate(() => globalThis.syncBench.fill())));
  // The page must know the test's service before it signs in. Only `app` gets an account; `bare`
  // holds the same objects without one.
  await app.page.evaluate((address) => localStorage.setItem('quarl_api_base', address), account.address);
  await app.page.evaluate((token) => globalThis.syncBench.signIn(token), service.signIn(email));
  await Promise.all([app.start(), bare.start()]);
  await app.page.waitForFunction(() => globalThis.syncBench.isSynced());
  const count = service.itemsOf(email).length;
  // The 50 tracks and 10,000 other items must all have arrived, or the panning would be measured
  // with less to sync.
  if (count !== 10_050) throw new Error(`The account has ${count} items`);

  const work = { app: [], bare: [] };
  const pages = { app, bare };
  for (const { page } of [app, bare]) await page.evaluate(() => globalThis.syncBench.changeItems());
  // Takes the difference of two readings of the main thread's time, so that what the page did
  // before the round doesn't count.
  const measure = async ([name, { page, mainThreadTime }]) => {
    const before = await mainThreadTime();
    await moveAround(page);
    await page.waitForTimeout(3000); // the last change is sent
    work[name].push((await mainThreadTime()) - before);
  };
  // Both pages pan at the same time, so that a busy moment of the machine falls on both and hardly
  // shifts their ratio.
  for (const _ of rounds(60, { isSteady: true })) await Promise.all(Object.entries(pages).map(measure));
  const label = 'Main thread, the same panning while 10,050 items are synced and one changes each second';
  printRatio(label, [median(work.app), median(work.bare)], 'without an account', 1.05);
  // Counts from the service's start, not only during the rounds.
  const sent = service.requests.filter(({ method }) => method === 'POST').length;
  console.log(`The account was sent changes ${sent} times`);
  for (const page of [app, bare]) await page.close();
  account.close();
}
