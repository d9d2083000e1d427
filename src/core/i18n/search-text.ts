/**
 * Makes texts comparable for a search: capitals, accents and wide letters count for nothing, in any language. People
 * search with gloves on, and the Turkish "iz" has to find "İz". Fold the query and the text that is searched.
 */
export const foldText = (text: string): string =>
  text
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toUpperCase();
