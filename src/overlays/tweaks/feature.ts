/** The style tweaks in the Layers panel, and their legend. */
export { closeMapLegend, openMapLegend } from './legend-sheet';
export { setContourInterval, toggleStyleTweak } from './tweak-list';
