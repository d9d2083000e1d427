import type { Map as RendererMap } from 'maplibre-gl';
import { translateText } from '../../core/i18n/translation';
import { renewPatience } from './print-tiles';

const longestWait = 15_000; // ms
const quietTime = 1300; // ms
const step = 100; // ms
const memoryFailure = /webgl|context|drawing buffer|out of memory|framebuffer/i;

/**
 * Waits for all of a map; false when the time was up before. A page that is hidden draws nothing, so the time stands still
 * until the user is back from the call that came in between.
 */
export async function waitUntilDrawn(map: RendererMap): Promise<boolean> {
  let timer = 0;
  const endings = new AbortController();
  try {
    return await new Promise<boolean>((resolve, reject) => {
      let waited = 0;
      let quiet = 0;
      const stayAwake = (): void => {
        quiet = 0;
      };
      const fail = (): void =>
        reject(
          new Error(
            translateText(
              'This device ran out of graphics memory for this sheet — try a lower DPI or a smaller paper size.',
            ),
          ),
        );
      const follow = (event: 'data' | 'dataloading' | 'load' | 'idle' | 'webglcontextlost', run: () => void): void => {
        const subscription = map.on(event, run);
        endings.signal.addEventListener('abort', () => subscription.unsubscribe());
      };
      for (const event of ['data', 'dataloading', 'load'] as const) follow(event, stayAwake);
      follow('idle', () => resolve(true));
      follow('webglcontextlost', fail);
      // A tile that is missing is an error too, and leaves a gap.
      const failures = map.on('error', ({ error }) => memoryFailure.test(error?.message ?? '') && fail());
      endings.signal.addEventListener('abort', () => failures.unsubscribe());
      timer = window.setInterval(() => {
        if (document.hidden) {
          renewPatience();
          return;
        }
        waited += step;
        quiet += step;
        if (quiet > quietTime && map.loaded()) finish(true);
        else if (waited > longestWait) finish(false);
      }, step);
      const finish = (isComplete: boolean): void => {
        map.redraw();
        resolve(isComplete);
      };
    });
  } finally {
    clearInterval(timer);
    endings.abort();
  }
}
