// What following the user costs beside the bare renderer, which gets the same camera and one symbol to turn.
import { movingSeconds } from './figures.mjs';
import { comparePages, openPage, readStyle } from './map.mjs';

// In milliseconds
const frameTime = 16;
const symbolInterval = 120;

const countFrames = () => (movingSeconds() * 1000) / frameTime;

/** A device that tells positions and headings when the measurement wants it to. */
export function replaceDevice() {
  localStorage.quarlith_perm_state_v2 = '{"disclosureSeen":true}';
  const watches = [];
  const device = {
    watchPosition: (onFix) => watches.push(onFix),
    getCurrentPosition: (onFix) => onFix(fix(8)),
    clearWatch() {},
  };
  const fix = (longitude) => ({ coords: { latitude: 46, longitude, accuracy: 5 }, timestamp: Date.now() });
  Object.defineProperty(navigator, 'geolocation', { value: device });
  globalThis.walkTo = (longitude) => watches.forEach((onFix) => void onFix(fix(longitude)));
}

/** Heading up, on a zoom that the measurement has tiles for. */
async function startFollowing(page) {
  const button = page.locator('#locateBtn');
  await button.click();
  await page.locator('#locateBtn.gps-locked[aria-busy=false]').waitFor();
  await page.waitForTimeout(2000);
  await button.click();
  await page.locator('#locateBtn.gps-heading').waitFor();
  await page.waitForTimeout(1000);
  await page.evaluate(() => globalThis._quarlMap.setZoom(4));
}

/** The bare page has a symbol of its own for the user. */
async function readStyleWithoutUser(page) {
  const { layers, sources, ...style } = await readStyle(page);
  delete sources.gps3d;
  return { ...style, sources, layers: layers.filter(({ source }) => source !== 'gps3d') };
}

/**
 * Some seconds of the pages' own clock, frame by frame: however long the machine takes to draw, what the page does now and
 * then comes as often as on a phone. Calls `step` of the page's `bench` before each frame.
 */
async function runFrames(page) {
  await page.clock.install();
  await page.clock.pauseAt(Date.now() + 60_000);
  await page.evaluate((frameTime) => setInterval(() => globalThis.followBench.step(), frameTime), frameTime);
  for (let frame = 0; frame < countFrames(); frame++) await page.clock.runFor(frameTime);
  return page.evaluate(() => ({
    frames: globalThis.followBench.drawn,
    features: globalThis._quarlMap.queryRenderedFeatures().length,
    path: globalThis.followBench.path,
  }));
}

/** The user turns twice and walks on once a second. */
async function follow(page) {
  await page.evaluate(() => {
    const map = globalThis._quarlMap;
    const bench = { path: [], drawn: 0 };
    map.on('render', () => bench.drawn++);
    bench.step = () => {
      const frame = bench.path.length;
      const alpha = 360 - ((frame * 1.2) % 360);
      dispatchEvent(Object.assign(new Event('deviceorientationabsolute'), { alpha, beta: 0, gamma: 0 }));
      if (frame % 60 === 0) globalThis.walkTo(8 + frame / 50);
      bench.path.push({ center: map.getCenter().toArray(), bearing: map.getBearing() });
    };
    globalThis.followBench = bench;
  });
  const result = await runFrames(page);
  const turned = result.path.filter(({ bearing }, index) => bearing !== result.path[index - 1]?.bearing).length;
  if (turned < countFrames() * 0.8) throw new Error(`The map turned in ${turned} frames only`);
  return result;
}

async function replay(page, path) {
  await page.evaluate(
    ([path, frameTime, interval]) => {
      const map = globalThis._quarlMap;
      const symbol = ({ center: coordinates, bearing }) => ({
        type: 'Feature',
        geometry: { type: 'Point', coordinates },
        properties: { bearing },
      });
      const size = 96; // as the arrow of the app
      map.addImage('arrow', { width: size, height: size, data: new Uint8Array(size * size * 4).fill(200) });
      map.addSource('user', { type: 'geojson', data: symbol(path[0]) });
      const layout = { 'icon-image': 'arrow', 'icon-rotate': ['get', 'bearing'], 'icon-allow-overlap': true };
      map.addLayer({ id: 'user', type: 'symbol', source: 'user', layout });
      const bench = { path: [], drawn: 0 };
      map.on('render', () => bench.drawn++);
      let frame = 0;
      bench.step = () => {
        const camera = path[Math.min(frame++, path.length - 1)];
        map.jumpTo(camera);
        if (frame % Math.round(interval / frameTime) === 0) map.getSource('user').setData(symbol(camera));
      };
      globalThis.followBench = bench;
    },
    [path, frameTime, symbolInterval],
  );
  return runFrames(page);
}

/** A page for each round: its clock stands still afterwards. */
const freshPage = (open) => ({
  async measure() {
    const page = await open();
    const result = await page.measure();
    await page.close();
    return result;
  },
  close() {},
});

export async function measureFollowing(browser, address) {
  let path = [];
  let style;
  const app = freshPage(() =>
    openPage(browser, `${address}/`, {
      permissions: ['geolocation', 'accelerometer', 'gyroscope', 'magnetometer'],
      script: replaceDevice,
      async prepare(page) {
        await startFollowing(page);
        style = await readStyleWithoutUser(page); // by now with the layers that the app adds after the first view
      },
      async move(page) {
        const result = await follow(page);
        path = result.path;
        return result;
      },
    }),
  );
  const bare = freshPage(() =>
    openPage(browser, `${address}/bare.html`, { style, move: (page) => replay(page, path) }),
  );
  await app.measure(); // the bare page needs its way
  await comparePages({ app, bare }, 60, `Main thread, ${movingSeconds()} seconds of following heading up`, 1.25);
}
