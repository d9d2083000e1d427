/** The help. */
export { closeHelp, filterHelp, openHelp } from './help-panel';
