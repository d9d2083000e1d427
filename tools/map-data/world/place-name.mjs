/**
 * Without the marks that no letter of the fonts has, as under the H of "H̱olon": the app would have to draw such a letter
 * itself, which stops a moving map for a moment.
 */
export const placeName = ({ name }) => name.normalize('NFC').replace(/\p{M}/gu, '');
