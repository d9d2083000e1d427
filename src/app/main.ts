/** The entry of the page. */

import '../map/renderer/renderer-worker'; // first: the worker loads while the rest starts
import { markBootStep } from '../core/boot-trace';
import { detectHost } from '../core/detect-host';
import { installGlobalErrorHooks } from '../core/error-log';
import { setHost } from '../core/host';
import { drawObjectsFrom } from '../objects/layers/object-layers';
import { followOtherPages } from '../objects/store/persistence';
import { followServiceWorker } from '../offline/tiles/worker-messages';
import { bindControls } from '../ui/page-actions';
import { startOnboarding } from '../ui/permissions/permission-record';
import { reloadWhenCleared } from './clear-all-data';
import './frame.css';
import { loadPanels, loadPanelsWhenUsed } from './load-panels';
import { setPageGlobals } from './page-globals';
import { quietConsole } from './quiet-console';
import { installDeveloperConsole } from './start-hooks';
import { hideBootSplash } from './startup/boot-screen';
import { init } from './startup/init';
import { connectHooks } from './wiring';

quietConsole();
connectHooks();
installGlobalErrorHooks();
setPageGlobals();
setHost(detectHost());
startOnboarding();
loadPanelsWhenUsed();
bindControls(document);
reloadWhenCleared();
followOtherPages();
followServiceWorker();

async function start(): Promise<void> {
  const initialised = init().catch((error) => console.error(error));
  void drawObjectsFrom(initialised);
  await initialised;
  markBootStep('init:done');
  hideBootSplash();
  try {
    const { enhanceAfterInit } = await loadPanels();
    enhanceAfterInit();
  } catch (error) {
    console.warn('[enhance]', error);
  }
}

void start();
installDeveloperConsole();
