import type { Plugin } from 'vite';
import { actionsOf } from '../scripts/feature-actions.mjs';

/** `feature.ts?actions` is the list of the feature's page actions, which the app knows before it loads the feature. */
export const featureActions = (): Plugin => ({
  name: 'feature-actions',
  enforce: 'pre',
  load(id) {
    const [file, query] = id.split('?');
    if (query !== 'actions') return;
    this.addWatchFile(file);
    return `export default ${JSON.stringify(actionsOf(file))}`;
  },
});
