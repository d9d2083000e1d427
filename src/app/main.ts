/** The entry of the page. */

import '../map/renderer/renderer-worker'; // first: the worker loads while the rest starts
import { markBootStep, timeBootPhaseSync } from '../core/boot-trace';
import { detectHost } from '../core/detect-host';
import { attempt, installGlobalErrorHooks } from '../core/error-log';
import { setHost } from '../core/host';
import { fetchFirstMap } from '../map/start/first-map';
import { drawObjectsFrom } from '../objects/layers/object-layers';
import { followOtherPages } from '../objects/store/persistence';
import { followServiceWorker } from '../offline/tiles/worker-messages';
import { installDeveloperConsole } from '../shell/developer-console/install-console';
import { initShortcutKeys } from '../shell/shortcut-keys';
import { bindControls, repeatEarlyPress } from '../ui/page-actions';
import { startOnboarding } from '../ui/permissions/permission-record';
import { reloadWhenCleared } from './cleared-data';
import './frame.css';
import { initEvents } from './document-events';
import { addFeatures, loadAllWhenIdle } from './features';
import { setPageGlobals } from './page-globals';
import { quietConsole } from './quiet-console';
import { hideBootSplash } from './startup/boot-screen';
import { init } from './startup/init';
import './wiring';

fetchFirstMap();
quietConsole();
installGlobalErrorHooks();
setPageGlobals();
setHost(detectHost());
startOnboarding();
/**
 * This registers the actions without loading their features; the loaders it returns wait for
 * start().
 */
const features = addFeatures();
bindControls(document);
timeBootPhaseSync('initEvents', initEvents);
initShortcutKeys();
reloadWhenCleared();
followOtherPages();
followServiceWorker();
repeatEarlyPress();

async function start(): Promise<void> {
  // The catch turns a failure into a normal end, so that the splash still goes and the features
  // still load when init fails.
  const initialised = init().catch((error) => console.error(error));
  // It gets the promise and not its result, so it can begin while init is running.
  void drawObjectsFrom(initialised);
  await initialised;
  markBootStep('init:done');
  hideBootSplash();
  // Not awaited, since a feature that can't be loaded is tried again every minute and would hold
  // up the welcome.
  void loadAllWhenIdle(features);
  // The module is imported only at this point, and within attempt, so a failed import is caught
  // there as well.
  await attempt('welcome', async () => (await import('./startup/welcome')).welcome());
}

// Not awaited either: the console is installed as soon as start() reaches its first await.
void start();
installDeveloperConsole();
