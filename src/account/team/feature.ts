/** The people that the user works with. */
export { exportTeamCSV, exportTeamJSON, importTeamFile } from './roster-files';
export { closeTeamForm, editTeamMember, openTeamAddForm, saveTeamMember } from './roster-form';
export { deleteTeamMember, filterTeam } from './roster-tab';
export { closeTeamPanel, openTeamPanel } from './team-panel';
