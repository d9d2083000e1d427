/** The ground that can be seen from a point. */
export { clearViewshed, setViewshedOpt } from './viewshed';
export { closeViewshedPanel, startViewshed } from './viewshed-tool';
