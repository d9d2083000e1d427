/** The kilometre grid of maps on paper, to read references off the screen. */
export { setGridOpacity, toggleUtmGrid } from './utm-grid';
