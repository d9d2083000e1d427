/** Teams and roles of TAK, which radios send as numbers. The first of each list is that of a packet without one. */
const teams = [
  'Cyan',
  'White',
  'Yellow',
  'Orange',
  'Magenta',
  'Red',
  'Maroon',
  'Purple',
  'Dark Blue',
  'Blue',
  'Cyan',
  'Teal',
  'Green',
  'Dark Green',
  'Brown',
];

const roles = ['Team Member', 'Team Member', 'Team Lead', 'HQ', 'Sniper', 'Medic', 'Forward Observer', 'RTO', 'K9'];

export const cyanTeam = 10;
export const memberRole = 1;

export const meshTeamName = (index: number): string => teams[index] ?? 'Cyan';
export const meshRoleName = (index: number): string => roles[index] ?? 'Team Member';

const simplify = (name: string): string => name.toLowerCase().replace(/[\s_-]/g, '');

function findIndex(names: string[], name: string, standIn: number): number {
  const index = names.findIndex((known, place) => place > 0 && simplify(known) === simplify(name));
  return index < 0 ? standIn : index;
}

export const meshTeamIndex = (name: string): number => findIndex(teams, name, cyanTeam);
export const meshRoleIndex = (name: string): number => findIndex(roles, name, memberRole);
