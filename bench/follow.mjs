// What following the user costs beside the bare renderer, which gets the same camera and one symbol to turn.
import { comparePages, openBarePage, openPage } from './map.mjs';

const frames = 600;
const symbolInterval = 120; // milliseconds

/** A device that tells positions and headings when the measurement wants it to. */
function replaceDevice() {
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

/** The user turns twice and walks on once a second. Returns the camera of each frame. */
const follow = (page) =>
  page.evaluate(async (frames) => {
    const map = globalThis._quarlMap;
    const path = [];
    for (let frame = 0; frame < frames; frame++) {
      const alpha = 360 - ((frame * 1.2) % 360);
      dispatchEvent(Object.assign(new Event('deviceorientationabsolute'), { alpha, beta: 0, gamma: 0 }));
      if (frame % 60 === 0) globalThis.walkTo(8 + frame / 50);
      await new Promise(requestAnimationFrame);
      path.push({ center: map.getCenter().toArray(), bearing: map.getBearing() });
    }
    const turned = path.filter(({ bearing }, index) => bearing !== path[index - 1]?.bearing).length;
    if (turned < frames * 0.8) throw new Error(`The map turned in ${turned} frames only`);
    return { frames, path, features: map.queryRenderedFeatures().length };
  }, frames);

const replay = (path) => (page) =>
  page.evaluate(
    async ([path, interval]) => {
      const map = globalThis._quarlMap;
      const symbol = ({ center: coordinates, bearing }) => ({
        type: 'Feature',
        geometry: { type: 'Point', coordinates },
        properties: { bearing },
      });
      map.addImage('arrow', { width: 48, height: 48, data: new Uint8Array(48 * 48 * 4).fill(200) });
      map.addSource('user', { type: 'geojson', data: symbol(path[0]) });
      const layout = { 'icon-image': 'arrow', 'icon-rotate': ['get', 'bearing'], 'icon-allow-overlap': true };
      map.addLayer({ id: 'user', type: 'symbol', source: 'user', layout });
      let drawnAt = 0;
      for (const camera of path) {
        map.jumpTo(camera);
        if (performance.now() - drawnAt >= interval) {
          drawnAt = performance.now();
          map.getSource('user').setData(symbol(camera));
        }
        await new Promise(requestAnimationFrame);
      }
      return { frames: path.length, features: map.queryRenderedFeatures().length };
    },
    [path, symbolInterval],
  );

export async function measureFollowing(browser, address) {
  const permissions = ['geolocation', 'accelerometer', 'gyroscope', 'magnetometer'];
  let path = [];
  const app = await openPage(browser, `${address}/`, {
    permissions,
    script: replaceDevice,
    prepare: startFollowing,
    async move(page) {
      const result = await follow(page);
      path = result.path;
      return result;
    },
  });
  const bare = await openBarePage(browser, address, app, { move: (page) => replay(path)(page) });
  await app.measure(); // the bare page needs its way
  await comparePages({ app, bare }, { work: 'Main thread, ten seconds of following heading up' }, { work: 1.25 });
}
