/** The letters that name the 100 km squares of the military grid. */

const columnSets = ['ABCDEFGH', 'JKLMNPQR', 'STUVWXYZ'];

/** The columns of a zone, from 100,000 m easting up. */
export const mgrsColumnLetters = (zone: number): string => columnSets[(zone - 1) % 3];

/** The rows of a zone, from the equator up; they repeat every 2,000 km and start at "F" in even zones. */
export const mgrsRowLetters = (zone: number): string =>
  zone % 2 === 0 ? 'FGHJKLMNPQRSTUVABCDE' : 'ABCDEFGHJKLMNPQRSTUV';
