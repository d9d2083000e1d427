/** The panel of the people that the user works with. */
import { closePanel, openPanel } from '../../ui/sheets';
import { roster } from './roster';
import { closeTeamForm } from './roster-form';
import { clearTeamFilter, renderTeamRoster } from './roster-tab';

export function openTeamPanel(): void {
  openPanel('teamPanel');
  clearTeamFilter();
  roster.onChange(renderTeamRoster);
  renderTeamRoster();
  void roster.load();
}

export function closeTeamPanel(): void {
  closeTeamForm();
  closePanel('teamPanel');
}
