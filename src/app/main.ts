/** The entry of the page. */

import '../map/renderer/renderer-worker'; // first: the worker loads while the rest starts
import { markBootStep } from '../core/boot-trace';
import { detectHost } from '../core/detect-host';
import { installGlobalErrorHooks } from '../core/error-log';
import { setHost } from '../core/host';
import { addPageActions, bindControls } from '../core/page-actions';
import { startOnboarding } from '../core/permissions/onboarding';
import { actions } from './actions';
import { reloadWhenCleared } from './clear-all-data';
import { setPageGlobals } from './page-globals';
import { quietConsole } from './quiet-console';
import { installDeveloperConsole } from './start-hooks';
import { enhanceAfterInit } from './startup/after-init';
import { hideBootSplash } from './startup/boot-screen';
import { init } from './startup/init';
import { connectHooks } from './wiring';

quietConsole();
connectHooks();
installGlobalErrorHooks();
setPageGlobals();
setHost(detectHost());
startOnboarding();
for (const group of actions) addPageActions(group);
bindControls(document);
reloadWhenCleared();

async function start(): Promise<void> {
  try {
    await init();
  } catch (error) {
    console.error(error);
  }
  markBootStep('init:done');
  hideBootSplash();
  try {
    enhanceAfterInit();
  } catch (error) {
    console.warn('[enhance]', error);
  }
}

void start();
installDeveloperConsole();
