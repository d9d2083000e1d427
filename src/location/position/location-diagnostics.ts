/** What the device reports about locating, with buttons that try each step by hand. The outcomes are for support, too. */
import './location-diagnostics.css';
import { errorCount, formatErrorReport } from '../../core/error-log';
import { host } from '../../core/host';
import { translateText } from '../../core/i18n/translation';
import { wait } from '../../core/timing';
import { currentMap } from '../../map/map-view';
import { copyText } from '../../ui/copy-text';
import { openDialogBox } from '../../ui/dialogs';
import { html } from '../../ui/markup';
import {
  openAppSettings,
  requestNativeLocationPermission,
  requestPermission,
  waitUntilVisible,
} from '../../ui/permissions/permission-requests';
import { isNativeApp } from '../../ui/permissions/permission-states';
import { showToast } from '../../ui/toasts';
import { redrawPosition, updateGpsLayer } from '../follow/position-layer';
import { quarlExternalGNSS } from '../receivers/external-gnss';
import { toggleExternalGnss } from '../receivers/receiver-row';
import { classifyLocationError } from './fixes';
import { buildLocationDiagnosticsReport } from './location-report';
import { getCurrentFix } from './position-watch';

/** Writes an outcome above the report. */
type Tell = (title: string, detail: string) => void;
/** A step that fails is told under its name. */
type Step = { name: string; run(tell: Tell): Promise<void> };

/**
 * Settles when the dialog is closed. Each button runs one step, which tells its outcomes through
 * `tell`; then the report is built anew beneath them. Outcomes live in `page`, so they outlast
 * each new report and are gone with the dialog.
 */
export async function openLocationDiagnostics(): Promise<void> {
  await openDialogBox<void>('locDiagOverlay', undefined, (close, box) => {
    // Looked up at each use, because the box is still empty while this callback runs.
    const body = (): HTMLElement => box.querySelector('#locDiagBody') as HTMLElement;
    const page = { outcomes: '', report: 'reading…' };
    const show = (): void => {
      body().textContent = page.outcomes + page.report;
    };
    const refresh = async (): Promise<void> => {
      page.report = await buildLocationDiagnosticsReport();
      show();
    };
    const tell: Tell = (title, detail) => {
      // Newest first: a step that tells 'waiting…' and then 'OK' leaves 'OK' on top with
      // 'waiting…' below.
      page.outcomes = `▸ ${title} →\n${detail}\n\n${page.outcomes}`;
      show();
      body().scrollTop = 0;
    };
    const press = async ({ currentTarget }: Event, { name, run }: Step): Promise<void> => {
      // Read before the first `await`: an event's `currentTarget` is null once its dispatch is
      // over.
      const button = currentTarget as HTMLElement;
      // A second press while the step runs is ignored. Other buttons stay usable, so outcomes of
      // two steps may interleave.
      if (button.ariaBusy) return;
      button.ariaBusy = 'true';
      // Each step's `run` is async, so a plain `throw` in it, such as that of `drawDot` without a
      // map, also arrives here as a rejection.
      await run(tell).catch((error) => tell(`${name} FAILED`, messageOf(error)));
      button.ariaBusy = null;
      // The markup is made once, when the dialog opens, so the label that depends on the
      // connection is set by hand.
      if (button.id === 'locDiagReceiver') button.textContent = receiverLabel();
      await refresh();
    };
    const button = (id: string, label: string, step: Step) =>
      html`<button type="button" id=${id} class="q-dlg-btn" @click=${(event: Event) => press(event, step)}>${label}</button>`;
    queueMicrotask(() => void refresh()); // when the box is filled
    return html`
      <h2 class="q-dlg-title">${translateText('Location diagnostics')}</h2>
      <p class="q-dlg-msg">${translateText('What this device reports right now.')}</p>
      <pre id="locDiagBody" class="q-dlg-report" translate="no" tabindex="0">${page.report}</pre>
      <div class="q-dlg-btns loc-diag-btns">
        ${button('locDiagPerm', translateText('Request location permission'), askForPermission)}
        ${quarlExternalGNSS.supported() ? button('locDiagReceiver', receiverLabel(), switchReceiver) : ''}
        ${button('locDiagEnable', translateText('Turn on location services'), turnOnLocation)}
        ${button('locDiagTest', translateText('Test — get my location now'), findLocation)}
        ${button('locDiagRender', translateText('Test — draw the dot at map center'), drawDot)}
        ${button('locDiagApp', translateText('Open app settings'), openSettings)}
        <button type="button" id="locDiagCopy" class="q-dlg-btn primary" @click=${() => copyReport(body())}>
          ${translateText('Copy diagnostics')}
        </button>
        <button type="button" id="locDiagClose" class="q-dlg-btn" data-act="ok" @click=${() => close()}>
          ${translateText('Close')}
        </button>
      </div>
    `;
  });
}

const receiverLabel = (): string =>
  quarlExternalGNSS.isActive() ? translateText('Disconnect GPS receiver') : translateText('Connect USB GPS receiver');

/** The browser's and the shell's errors are no `Error`. */
const messageOf = (error: unknown): string => String((Object(error) as { message?: string }).message ?? error);

/**
 * Three cases: a shell with the location plugin asks the system, a native app without the plugin
 * can just give advice, and a browser asks in its own way.
 */
const askForPermission: Step = {
  name: 'permission request',
  async run(tell) {
    if (host().location) {
      const answer = await requestNativeLocationPermission();
      // The system's dialog may cover the page. The outcome, and the report built after this step,
      // wait until it is visible again.
      await waitUntilVisible();
      tell('requested permission (OS)', JSON.stringify(answer));
    } else if (isNativeApp()) {
      const advice = 'QuarlLocation is not registered; use Android Settings ▸ Apps ▸ QUARLITH ▸ Permissions';
      tell('requested permission', advice);
    } else {
      tell('requested permission', await requestPermission('location'));
    }
  },
};

const switchReceiver: Step = {
  name: 'GPS receiver',
  async run(tell) {
    // Read before the toggle, which may change it: the first line tells what is about to happen,
    // the second how it ended.
    const isActive = quarlExternalGNSS.isActive();
    tell('GPS receiver', isActive ? 'disconnecting…' : 'choose the receiver, then finding its speed…');
    tell('GPS receiver', await toggleExternalGnss());
  },
};

const turnOnLocation: Step = {
  name: 'enable location',
  async run(tell) {
    const { location } = host();
    // The method is optional, so a shell's plugin without it ends here too.
    if (!location?.enableLocationServices) return tell('turn on location', 'not available on web');
    const answer = await location.enableLocationServices();
    await waitUntilVisible();
    tell('enable location', JSON.stringify(answer));
  },
};

const findLocation: Step = {
  name: 'test',
  async run(tell) {
    // The probe is preferred where the shell has one, as it also counts satellites. The name goes
    // along with the function so that a failure is told under the right one.
    const [name, find] = host().location?.probe ? ['probe', probeSatellites] : ['test', findPosition];
    // Caught here and not in `press`, which would tell the message alone. An error with code 1 and
    // message 'x' reads 'denied · x · code=1'.
    await find(tell).catch((error) => {
      // `Object()` turns null and undefined into an empty object, which can be destructured; the
      // dash then stands for the code.
      const { code = '—' } = Object(error) as { code?: unknown };
      tell(`${name} FAILED`, `${classifyLocationError(error)} · ${messageOf(error)} · code=${code}`);
    });
  },
};

async function findPosition(tell: Tell): Promise<void> {
  tell('test', 'waiting for a fix (up to 60s)…');
  // The time limit must agree with the 60 s promised in the line above.
  const { latitude, longitude, accuracy } = (await getCurrentFix({ timeout: 60_000 })).coords;
  tell('test', `OK ${latitude.toFixed(5)}, ${longitude.toFixed(5)} (±${Math.round(accuracy ?? 0)} m)`);
}

async function probeSatellites(tell: Tell): Promise<void> {
  tell('test', 'probing GPS, network and satellites for 25s — stay on this screen…');
  const found = await host().location?.probe?.({ timeoutMs: 25_000 });
  // With no answer at all, the counts fall to 0 and the readings to dashes.
  const { satellitesVisible = 0, satellitesUsedInFix = 0, live, cached } = found ?? {};
  // Objects are shown as JSON, null and undefined as a dash; 0, false and plain strings are shown
  // as they are.
  const value = (reading: unknown): string =>
    reading && typeof reading === 'object' ? JSON.stringify(reading) : String(reading ?? '—');
  // Labels are padded to 12 characters, so that the values line up in the `<pre>`.
  const lines = [
    `satellites  ${satellitesVisible} visible · ${satellitesUsedInFix} used in fix`,
    `gps live    ${value(live?.gps)}`,
    `net live    ${value(live?.network)}`,
    `gps cached  ${value(cached?.gps)}`,
    `net cached  ${value(cached?.network)}`,
    `passive     ${value(cached?.passive)}`,
  ];
  if (satellitesVisible === 0) {
    lines.push('', 'No satellites in view — this is what an indoor phone looks like.');
    lines.push('Step outside with a clear view of the sky and probe again.');
  }
  tell('probe', lines.join('\n'));
}

/** So long the dot stays where nobody is. */
const dotTime = 15_000;

/**
 * Draws straight into the map's layer, with no fix involved, to tell a fault in drawing from a
 * lack of positions.
 */
const drawDot: Step = {
  name: 'render test',
  async run(tell) {
    const map = currentMap();
    if (!map) throw new Error('there is no map');
    const { lat, lng } = map.getCenter();
    updateGpsLayer(lat, lng, 30);
    // Set before the wait below and not tied to the dialog, so the true position is drawn again
    // even if the user closes it at once.
    setTimeout(redrawPosition, dotTime);
    // An idle map has finished drawing. The 1.5 s bound the wait for a map that keeps moving or
    // loading.
    await Promise.race([map.once('idle'), wait(1500)]);
    const exists = Boolean(map.getLayer('gps3d-arrow'));
    // The layer is queried only if it exists. `layer=true rendered=0` thus means that it is there
    // but shows nothing at this place.
    const count = exists ? map.queryRenderedFeatures({ layers: ['gps3d-arrow'] }).length : 0;
    const outcome =
      count > 0
        ? 'close this panel; a light blue arrow should be at the center of the map.'
        : 'the arrow did NOT draw. This is a rendering problem, not a GPS one.';
    tell('render test', `layer=${exists} rendered=${count} at ${lat.toFixed(5)}, ${lng.toFixed(5)} — ${outcome}`);
  },
};

const openSettings: Step = {
  name: 'app settings',
  // Tells nothing on success. A failure is caught here, so it reads as a missing feature and not
  // as 'FAILED'.
  run: async (tell) => openAppSettings().catch(() => tell('app settings', 'not available on this platform')),
};

/**
 * Copies the text as shown, outcomes included, and adds the session's errors, which the dialog
 * itself doesn't list this way. A toast appears just when copying fails.
 */
async function copyReport(body: HTMLElement): Promise<void> {
  const count = errorCount();
  const errors =
    count > 0 ? `▸ errors this session (${count})\n${formatErrorReport()}` : '▸ errors this session → none';
  if (await copyText(`${body.textContent}\n\n${errors}`)) return;
  const advice = translateText('Could not copy — screenshot this panel instead');
  showToast(advice, { type: 'error', duration: 6000 });
}
