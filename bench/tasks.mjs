/**
 * The thread time of each task of the page's main thread while `act` runs and for a while after it, in ms. Its waiting for a
 * map drawn without a graphics card, or for other programs, doesn't count, unless the thread is slowed down.
 */
export async function listTasks(page, act, after = 3000) {
  await page.requestGC(); // of what was measured before
  const browser = page.context().browser();
  await browser.startTracing(page, { categories: ['disabled-by-default-devtools.timeline'] });
  await act();
  await page.waitForTimeout(after);
  const { traceEvents } = JSON.parse(await browser.stopTracing());
  const mainThreads = traceEvents.filter(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain');
  return traceEvents
    .filter(
      ({ name, tid, pid }) => name === 'RunTask' && mainThreads.some((main) => main.tid === tid && main.pid === pid),
    )
    .map(({ tdur = 0 }) => tdur / 1000);
}

export const longestTask = async (...args) => Math.max(...(await listTasks(...args)));
