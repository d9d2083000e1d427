/** On a first visit, the line belongs to the page: copies of the app wait while it loads what the user sees or asks for. */

import type { MessageToPage } from '../core/tile-caches';
import { wait } from '../core/timing';
import { worker } from './worker-scope';

const question: MessageToPage = { type: 'IS_LOADING' };
const answerTime = 1000; // ms
/** In all: with a network that delivers nothing more to the page, the app is still to be copied. */
const patience = 30_000;

/** A page that is too busy to answer is loading. */
function isLoading(page: WindowClient): Promise<boolean> {
  const { port1: answers, port2: port } = new MessageChannel();
  return new Promise<boolean>((resolve) => {
    answers.onmessage = ({ data }) => resolve(data === true);
    setTimeout(resolve, answerTime, true);
    page.postMessage(question, [port]);
  }).finally(() => answers.close());
}

/** Returns what to wait for before each file. */
export function givePagesWay(): () => Promise<void> {
  const end = Date.now() + patience;
  return async () => {
    while (Date.now() < end) {
      const pages = await worker.clients.matchAll({ type: 'window', includeUncontrolled: true });
      const answers = await Promise.all(pages.map(isLoading));
      if (!answers.includes(true)) return;
      await wait(250);
    }
  };
}
