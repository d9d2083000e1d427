/** The style tweaks in the Layers panel, and their legend. */
import { renderStyleTweakList } from './tweak-list';

export { closeMapLegend, openMapLegend } from './legend-sheet';
export { setContourInterval, toggleStyleTweak } from './tweak-list';

export const start = renderStyleTweakList;
