/** The tab with the roster. */
import { foldText } from '../../core/i18n/search-text';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { qConfirm } from '../../ui/dialogs';
import { draw, html, repeat } from '../../ui/markup';
import { joinDetails, recordBadge, recordRow } from '../../ui/records/record-row';
import { listSpecializations, roster, type TeamMember } from './roster';
import { editTeamMember } from './roster-form';

/**
 * Keyed by the role as it is stored, before translation. A role from a file, such as "Chaplain",
 * has no entry and gets `otherColor`.
 */
const roleColors = new Map([
  ['Member', '#38bdf8'],
  ['Team Lead', '#22c55e'],
  ['IC', '#ef4444'],
  ['Medic', '#dc2626'],
  ['K9 Handler', '#f59e0b'],
  ['Pilot', '#a855f7'],
  ['Observer', '#64748b'],
]);
const otherColor = '#f97316';

const state = moduleState(() => ({ filter: '' }));

/**
 * Empties the field and the state together, so that the text shown and the filter in force agree.
 * It doesn't redraw; the list changes with the next `renderTeamRoster`.
 */
export function clearTeamFilter(): void {
  const field = document.getElementById('teamFilter') as HTMLInputElement | null;
  if (field) field.value = '';
  state.filter = '';
}

export function filterTeam(text: string): void {
  state.filter = foldText(text.trim());
  renderTeamRoster();
}

/**
 * Both sides are folded, so "jose" finds "José". An empty filter is part of every text and lists
 * everybody.
 */
const isListed = ({ name, role, specializations, email }: TeamMember): boolean =>
  [name, role, specializations, email].some((text) => foldText(text).includes(state.filter));

export function renderTeamRoster(): void {
  const members = roster.items();
  // Without a list, what is drawn stays as it is; an empty list passes and gets the hint to add
  // someone.
  if (!members) return;
  const { length } = members;
  // Counts the whole roster, not the rows that match: with two of three members listed it still
  // reads "3 members".
  const count = translatePlural('{teamMembers} member', '{teamMembers} members', length, { teamMembers: length });
  draw('teamTotalMembers', html`${count}`);
  const listed = members.filter(isListed);
  draw(
    'teamList',
    listed.length > 0
      ? html`<ul class="ui-group record-rows" role="list">${repeat(listed, ({ id }) => id, memberRow)}</ul>`
      : emptyList(length === 0),
  );
}

const emptyList = (hasNoMembers: boolean) => html`
  <p class="ui-empty">
    ${
      hasNoMembers
        ? html`${translateText('No team members yet.')}<br />${translateText('Tap Add to add someone.')}`
        : translateText('No members match the filter.')
    }
  </p>
`;

function memberRow(member: TeamMember) {
  const { id, name, role, phone, bloodType } = member;
  // An empty blood group stays an empty text, and the plain role "Member" gives false below, so
  // neither shows among the details.
  const blood = bloodType && translateText('Blood: {group}', { group: bloodType });
  return recordRow({
    picture: { icon: 'team', color: roleColors.get(role) ?? otherColor, label: translateText(role) },
    name,
    details: [
      joinDetails([role !== 'Member' && translateText(role), phone, blood]),
      listSpecializations(member).map((name) => html` ${recordBadge(name)}`),
    ],
    edit: () => editTeamMember(id),
    remove: () => deleteTeamMember(id),
  });
}

/**
 * Nothing changes unless the user confirms. The removal itself isn't awaited, so this promise can
 * resolve before the store has changed.
 */
export async function deleteTeamMember(id: TeamMember['id']): Promise<void> {
  const question = translateText('Remove this team member?');
  const answers = { title: translateText('Remove member'), okLabel: translateText('Remove'), danger: true };
  if (!(await qConfirm(question, answers))) return;
  void roster.remove(id);
  document.getElementById('teamPanel')?.focus({ preventScroll: true }); // the button is gone
}
