/** The colours that name a team, in Team Sync and on TAK links. */

export const teamColors = [
  { name: 'Cyan', color: '#00ffff' },
  { name: 'White', color: '#ffffff' },
  { name: 'Yellow', color: '#ffff00' },
  { name: 'Orange', color: '#ff8000' },
  { name: 'Magenta', color: '#ff00ff' },
  { name: 'Red', color: '#ff0000' },
  { name: 'Maroon', color: '#800000' },
  { name: 'Purple', color: '#800080' },
  { name: 'Dark Blue', color: '#00008b' },
  { name: 'Blue', color: '#0000ff' },
  { name: 'Teal', color: '#008080' },
  { name: 'Green', color: '#00ff00' },
  { name: 'Dark Green', color: '#006400' },
  { name: 'Brown', color: '#a52a2a' },
] as const;

export type TeamColor = (typeof teamColors)[number];

/** Without regard to case and surrounding blanks. */
export function findTeamColor(name: string | null | undefined): TeamColor | null {
  // Null and undefined become empty text, which matches no team.
  const wanted = String(name ?? '')
    .trim()
    .toLowerCase();
  return teamColors.find((team) => team.name.toLowerCase() === wanted) ?? null;
}

/**
 * An unknown or absent name gets the colour of the first entry, '#00ffff', so the order of the
 * table matters.
 */
export const teamColorHex = (name: string | null | undefined): string => (findTeamColor(name) ?? teamColors[0]).color;

/**
 * Compares with the table's colours as written, so these must stay in lower case. '#FF8000' gives
 * 'Orange'; a shade that is not in the table gives null, as does a value with blanks around it.
 */
export function teamColorName(color: string | null | undefined): string | null {
  const wanted = String(color ?? '').toLowerCase();
  return teamColors.find((team) => team.color === wanted)?.name ?? null;
}
